// Where browsers of the Chromium family are found on this computer.
import { accessSync, constants } from 'node:fs'
import { delimiter, isAbsolute, join } from 'node:path'

/** Names of the program, the best first. */
const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'brave-browser',
  'vivaldi-stable',
]

/** Folders that a desktop's own PATH often leaves out. */
const FOLDERS = [
  '/usr/bin',
  '/usr/local/bin',
  '/snap/bin',
  '/var/lib/flatpak/exports/bin',
  '/opt/google/chrome',
  '/opt/microsoft/msedge',
]

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** The path of a program, or null. */
export function findProgram(name: string, env: NodeJS.ProcessEnv = process.env): string | null {
  if (isAbsolute(name)) return isProgram(name) ? name : null
  const folders = [...(env.PATH ?? '').split(delimiter).filter(Boolean), ...FOLDERS]
  return folders.map(folder => join(folder, name)).find(isProgram) ?? null
}

/** The browser that QUORVEL_BROWSER names, else the first one installed, or null. */
export function findBrowser(env: NodeJS.ProcessEnv = process.env): string | null {
  if (env.QUORVEL_BROWSER) return findProgram(env.QUORVEL_BROWSER, env)
  for (const name of NAMES) {
    const path = findProgram(name, env)
    if (path) return path
  }
  return null
}
