import { build } from '../../scripts/lib/build.mjs'

/** Builds what changed once for all files: a build empties its folder, which would take it from a running window. */
export default () => build(['renderer', 'main', 'service', 'sidecar', 'fakeHost'])
