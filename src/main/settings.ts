// Fixed values of the host, and what the environment sets.
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import type { AppKind } from '../common/apps'

export const MAX_OPEN_BYTES = 200 * 1024 * 1024
const DEFAULT_SERVER_PORT = 4319

export const APP_TITLES: Record<AppKind, string> = {
  word: 'Quorvel',
  sheet: 'Gridmont',
  point: 'Slidmere',
  pdf: 'Pagora',
}

type Env = NodeJS.ProcessEnv

/** Where the host keeps its files: one folder for each running program. */
export function dataFolder(env: Env = process.env): string {
  if (env.QUORVEL_USER_DATA) return resolve(env.QUORVEL_USER_DATA)
  return join(env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'Quorvel')
}

export const serverPort = (env: Env = process.env): number =>
  Number(env.QUORVEL_LOCAL_PORT) || DEFAULT_SERVER_PORT
