// Downloads: the page that offers the program, its installers and the update files. Only a server online has them.

import { createReadStream } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { basename, extname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { HttpError } from './httpError'

/**
 * `file` is a bare name inside the updates folder; `size` is read from the disk, not from the
 * manifest.
 */
interface ReleaseInfo {
  version: string
  file: string
  size: number // bytes
}

/**
 * Also the list of what may be served: an asset whose extension is missing here is answered with
 * 404.
 */
const ASSET_TYPES: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.svg': 'image/svg+xml',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.css': 'text/css; charset=utf-8',
}

/** A bare file name: no folder part, no hidden file. */
const SAFE_NAME = /^[A-Za-z0-9_-][A-Za-z0-9_.-]*$/
/**
 * One range only, with either number left out at will. `bytes=0-1,3-4` does not match, and so gets
 * the whole file.
 */
const RANGE = /^bytes=(\d*)-(\d*)$/
const MIB = 1_048_576

/**
 * The table must have an entry for each sign in the pattern, or `undefined` would land in the
 * page.
 */
const escapeHtml = (text: string) =>
  text.replace(/[&<>"]/g, sign => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' })[sign]!)

/**
 * Reads only the top-level `version:` and `path:` lines, without a YAML parser. A missing
 * manifest, a missing field, a path with a folder in it or an installer that is not there yet all
 * give null, so a release is offered only once its file can be found.
 */
async function latestRelease(folder: string): Promise<ReleaseInfo | null> {
  try {
    const manifest = await readFile(join(folder, 'latest.yml'), 'utf8')
    const version = /^version:(.*)$/m.exec(manifest)?.[1].trim()
    // `.` stops before a carriage return, and trimming comes before the quotes are cut: `
    // 'setup-1.2.exe'` becomes `setup-1.2.exe`.
    const file = /^path:(.*)$/m.exec(manifest)?.[1].trim().replace(/^['"]/, '').replace(/['"]$/, '')
    if (!version || !file || /[/\\]/.test(file) || basename(file) !== file) return null
    return { version, file, size: (await stat(join(folder, file))).size }
  } catch {
    return null // no release yet
  }
}

function downloadButton(release: ReleaseInfo | null): string {
  if (!release) {
    return (
      '<p class="soon"><span data-ar>النسخة الجديدة في الطريق.</span> ' +
      '<span data-en>The new version is on its way.</span></p>'
    )
  }
  // Rounded to whole units: 1,572,864 bytes are 1.5 and show as 2 MB.
  const size = Math.round(release.size / MIB)
  return (
    '<a class="get" href="/download"><span data-ar>تنزيل Tessaline لـ Windows</span> ' +
    '<span data-en>Download Tessaline for Windows</span></a>' +
    `<small>Windows 10/11 · ${escapeHtml(release.version)} · ${size} MB</small>`
  )
}

const plainPage = (button: string) => `<!doctype html>
<html lang="ar" dir="rtl">
<head><meta charset="utf-8"><title>Tessaline</title></head>
<body style="text-align: center"><h1>Tessaline</h1>${button}</body>
</html>`

/** The first and last byte that a Range header asks for; null for the whole file. */
function readRange(header: string | undefined, size: number): { start: number; end: number } | null {
  const parts = header && RANGE.exec(header)
  // The groups are strings, so a `0` counts as given; only `bytes=-` has both empty.
  if (!parts || (!parts[1] && !parts[2])) return null
  const [, first, last] = parts
  // With 10 bytes, `7-99` gives 7 to 9, since the end is held to the last byte. `-3` means the
  // last three: 10 - 3 = 7, to 9. `-0` gives 10 to 9, which the caller must refuse. A suffix
  // longer than the file starts at 0.
  return {
    start: first ? Number(first) : Math.max(0, size - Number(last)),
    end: first && last ? Math.min(Number(last), size - 1) : size - 1,
  }
}

export interface Downloads {
  /** False for a path that is not one of its own. */
  answer(request: IncomingMessage, response: ServerResponse, path: string[]): Promise<boolean>
}

/**
 * Nothing is kept between requests: the manifest and the template are read anew, so a new release
 * shows without a restart.
 */
export function createDownloads(updatesDir: string, publicDir: string): Downloads {
  async function downloadPage(response: ServerResponse): Promise<void> {
    const button = downloadButton(await latestRelease(updatesDir))
    const template = await readFile(join(publicDir, 'index.html'), 'utf8').catch(() => null)
    response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-cache' })
    // The button goes in through a function, because in a plain replacement string a `$&` or `$1`
    // in the version would be expanded. Only the first placeholder is filled.
    response.end(template === null ? plainPage(button) : template.replace('{{DOWNLOAD}}', () => button))
  }

  async function download(response: ServerResponse): Promise<void> {
    const release = await latestRelease(updatesDir)
    if (!release) throw new HttpError(404, 'no_release')
    const address = `/updates/${encodeURIComponent(release.file)}`
    // Not cached, so that the same address leads to the next release as soon as the manifest names
    // it.
    response.writeHead(302, { Location: address, 'Cache-Control': 'no-cache' })
    response.end()
  }

  async function sendUpdateFile(
    request: IncomingMessage,
    response: ServerResponse,
    name: string,
  ): Promise<void> {
    const path = join(updatesDir, name)
    // The name is tested after decoding, so `..%2Fsecret.yml` arrives here as `../secret.yml` and
    // is refused before the disk is touched.
    const info = SAFE_NAME.test(name) ? await stat(path).catch(() => null) : null
    if (!info?.isFile()) throw new HttpError(404, 'not_found')
    const { size } = info
    const isManifest = name.endsWith('.yml')
    const headers: Record<string, string | number> = {
      'Content-Type': isManifest ? 'text/yaml; charset=utf-8' : 'application/octet-stream',
      'Cache-Control': isManifest ? 'no-cache' : 'public, max-age=31536000, immutable',
      'Accept-Ranges': 'bytes',
    }
    // SAFE_NAME lets no quote through, so the name cannot end the quoted value early.
    if (name.endsWith('.exe')) headers['Content-Disposition'] = `attachment; filename="${name}"`
    const range = readRange(request.headers.range, size)
    // Also catches a range turned round, such as `5-2`, and any range of an empty file, where a
    // start of 0 already reaches the size.
    if (range && (range.start > range.end || range.start >= size)) {
      response.writeHead(416, { 'Content-Range': `bytes */${size}` })
      response.end()
      return
    }
    // For an empty file the end is -1: the length comes out as 0, and the read stream below, which
    // takes no negative end, is not opened.
    const { start, end } = range ?? { start: 0, end: size - 1 }
    headers['Content-Length'] = end - start + 1
    if (range) headers['Content-Range'] = `bytes ${start}-${end}/${size}`
    response.writeHead(range ? 206 : 200, headers)
    if (request.method === 'HEAD' || !size) response.end()
    else await pipeline(createReadStream(path, { start, end }), response)
  }

  async function sendAsset(response: ServerResponse, name: string): Promise<void> {
    // Only the lookup ignores case; the file is read under the name as it was asked for.
    const type = ASSET_TYPES[extname(name).toLowerCase()]
    const bytes =
      type && SAFE_NAME.test(name) ? await readFile(join(publicDir, 'assets', name)).catch(() => null) : null
    if (!bytes) throw new HttpError(404, 'not_found')
    response.writeHead(200, {
      'Content-Type': type,
      'Content-Length': bytes.length,
      'Cache-Control': 'public, max-age=86400',
    })
    response.end(bytes)
  }

  return {
    async answer(request, response, path) {
      // False leaves the request to the caller's other routes; a path that belongs here but has no
      // file throws a 404 instead.
      if (request.method !== 'GET' && request.method !== 'HEAD') return false
      if (!path.length) await downloadPage(response)
      else if (path.length === 1 && path[0] === 'download') await download(response)
      else if (path.length === 2 && path[0] === 'updates')
        await sendUpdateFile(request, response, decode(path[1]))
      else if (path.length === 2 && path[0] === 'assets') await sendAsset(response, decode(path[1]))
      else return false
      return true
    },
  }
}

function decode(name: string): string {
  try {
    // A broken escape such as a lone `%` throws here; uncaught, it would be answered as a server
    // error and not as 404.
    return decodeURIComponent(name)
  } catch {
    return '' // not a name that any file has
  }
}
