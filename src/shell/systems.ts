// Which file of the shell serves this operating system.
import type { System } from './system'
import { x11 } from './x11'

const SYSTEMS: Partial<Record<NodeJS.Platform, System>> = { linux: x11 }

export function systemFor(platform: NodeJS.Platform): System {
  const system = SYSTEMS[platform]
  if (!system) throw new Error(`Quorvel does not run on ${platform} yet.`)
  return system
}
