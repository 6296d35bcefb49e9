// The update feed: the newest release that a server offers, and its file.
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { chmod, mkdir, open, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'

export interface Release {
  version: string
  file: string
  /** SHA-512 of the file, in Base64. */
  hash: string
}

const MANIFEST = 'latest.yml'
/**
 * URL.hostname keeps the brackets of an IPv6 address, so they belong in the entry.
 */
const LOOPBACK = new Set(['127.0.0.1', 'localhost', '[::1]'])

/** Null without a server, or with one whose answers anybody on the way could change. */
export function feedOf(server: string | undefined): string | null {
  if (!server) return null
  // new URL throws on text that is no address; asking canParse first turns that into the refusal
  // below.
  const url = URL.canParse(server) ? new URL(server) : null
  if (url?.protocol === 'https:' || (url?.protocol === 'http:' && LOOPBACK.has(url.hostname)))
    return `${server.replace(/\/+$/, '')}/updates`
  console.error('[update] the address of the update server must begin with https:')
  return null
}

export function releaseIn(manifest: string): Release {
  // Finds the name at the start of a line, so indented entries of the files list do not match.
  // Trimming removes a carriage return, and one pair of equal quotes comes off. An absent field
  // gives an empty string.
  const field = (name: string) => {
    const value = new RegExp(`^${name}:(.*)$`, 'm').exec(manifest)?.[1] ?? ''
    return value.trim().replace(/^(['"])(.*)\1$/, '$2')
  }
  const release = { version: field('version'), file: field('path'), hash: field('sha512') }
  if (!numbersOf(release.version)) throw new Error('the manifest names no version')
  // The name becomes part of a local path and of the download address. It must begin with a word
  // character and hold no slash, so "../setup.bin" is refused.
  if (!/^\w[\w.-]*$/.test(release.file)) throw new Error('the manifest names no file')
  if (!release.hash) throw new Error('the manifest holds no hash')
  return release
}

/**
 * "1.9" gives [1, 9, 0]. Text after the numbers is ignored, and a version that does not begin with
 * two numbers gives undefined.
 */
const numbersOf = (version: string) =>
  /^(\d+)\.(\d+)(?:\.(\d+))?/
    .exec(version)
    ?.slice(1)
    .map(part => Number(part ?? 0))

export function isNewer(version: string, than: string): boolean {
  const [one, other] = [numbersOf(version) ?? [], numbersOf(than) ?? []]
  // The first part that differs decides: 1.10.0 against 1.9.3 differs at index 1, and 10 > 9 makes
  // it newer. Equal versions give -1, as does an unreadable first version, and so count as not
  // newer.
  const at = one.findIndex((part, i) => part !== other[i])
  return at >= 0 && one[at]! > (other[at] ?? 0)
}

async function get(address: string): Promise<Response> {
  const answer = await fetch(address, { cache: 'no-store' })
  // fetch resolves for answers such as 404 too, so they are turned into errors here.
  if (!answer.ok) throw new Error(`${address}: ${answer.status}`)
  return answer
}

export const newestRelease = async (feed: string): Promise<Release> =>
  releaseIn(await (await get(`${feed}/${MANIFEST}`)).text())

async function hashOf(path: string): Promise<string> {
  const hash = createHash('sha512')
  // Reads in parts, so a large file is never held in memory whole.
  for await (const part of createReadStream(path)) hash.update(part)
  return hash.digest('base64')
}

/** Answers the file's path. It stands there only when its hash is the manifest's. */
export async function downloadRelease(
  feed: string,
  { file, hash }: Release,
  folder: string,
  onPercent: (percent: number) => void,
): Promise<string> {
  const path = join(folder, file)
  // A file that cannot be read counts as null, which never equals a hash, and the download goes
  // ahead.
  if ((await hashOf(path).catch(() => null)) === hash) return path // from an earlier run
  await rm(folder, { recursive: true, force: true })
  await mkdir(folder, { recursive: true })
  const answer = await get(`${feed}/${file}`)
  // Without the header this is 0, and no percentages are reported.
  const size = Number(answer.headers.get('content-length'))
  const digest = createHash('sha512')
  const unfinished = await open(`${path}.part`, 'w')
  try {
    let done = 0
    for await (const part of answer.body ?? []) {
      digest.update(part)
      // On an open file handle writeFile goes on from the current position, so the parts follow
      // one another.
      await unfinished.writeFile(part)
      done += part.length
      if (size) onPercent(Math.min(100, Math.round((done / size) * 100)))
    }
    // The bytes should be on the disk before the file gets its final name.
    await unfinished.sync()
  } finally {
    await unfinished.close()
  }
  if (digest.digest('base64') !== hash) {
    await rm(`${path}.part`, { force: true })
    throw new Error(`${file} is not the file that the manifest describes`)
  }
  // The file is started as a program later, so its owner needs the right to execute it. The rename
  // comes last, after hash and rights are settled.
  await chmod(`${path}.part`, 0o700)
  await rename(`${path}.part`, path)
  return path
}
