import { spawn } from 'node:child_process'
import { join, win32 } from 'node:path'
import type { Shell } from './shell/types'

/** Starts a program in its own process group, so that it can be ended together with everything it starts. */
export function spawnDetached(command: string, args: string[]) {
  return spawn(command, args, { detached: true, windowsHide: true, stdio: ['ignore', 'pipe', 'pipe'] })
}

type Place = Pick<Shell, 'isPackaged' | 'platform' | 'resourcesDir'>

/**
 * Returns the path of the sidecar that ships with the application. In a development build, ZELVORA_SIDECAR can
 * select another one.
 */
export function sidecarExecutable(
  { isPackaged, platform, resourcesDir }: Place,
  env: NodeJS.ProcessEnv,
): string {
  if (!isPackaged && env.ZELVORA_SIDECAR) return env.ZELVORA_SIDECAR
  return join(resourcesDir, 'sidecar', platform === 'win32' ? 'zelvora-sidecar.exe' : 'zelvora-sidecar')
}

/** Returns the full path, so that no other program with this name is started. */
export function taskkillPath(env: NodeJS.ProcessEnv): string {
  return win32.join(env.SystemRoot ?? env.WINDIR ?? 'C:\\Windows', 'System32', 'taskkill.exe')
}
