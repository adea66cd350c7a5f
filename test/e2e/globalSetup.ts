import { build } from '../../scripts/lib/build.mjs'

/** Builds once for all test files, because a build deletes files that running windows need. */
export default () => build(['renderer', 'main', 'service', 'sidecar', 'fakeHost'])
