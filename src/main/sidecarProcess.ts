import { spawn } from 'node:child_process'
import { join, win32 } from 'node:path'
import type { Shell } from './shell/types'

/** Starts a program as the leader of its own process group, so that it can be ended with all that it starts. */
export function spawnDetached(command: string, args: string[]) {
  return spawn(command, args, { detached: true, windowsHide: true, stdio: ['ignore', 'pipe', 'pipe'] })
}

type Place = Pick<Shell, 'isPackaged' | 'platform' | 'resourcesDir'>

/** The sidecar beside the application; a development build may use another one. */
export function sidecarExecutable(
  { isPackaged, platform, resourcesDir }: Place,
  env: NodeJS.ProcessEnv,
): string {
  if (!isPackaged && env.ZELVORA_SIDECAR) return env.ZELVORA_SIDECAR
  return join(resourcesDir, 'sidecar', platform === 'win32' ? 'zelvora-sidecar.exe' : 'zelvora-sidecar')
}

/** By its full path, so that no other program of that name is found first. */
export function taskkillPath(env: NodeJS.ProcessEnv): string {
  return win32.join(env.SystemRoot ?? env.WINDIR ?? 'C:\\Windows', 'System32', 'taskkill.exe')
}
