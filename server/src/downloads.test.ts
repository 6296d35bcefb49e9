/*
 * Starts a whole server on a folder made for the run and asks it over real HTTP for installers,
 * page assets and the download page. The setup writes the files once, and the tests share them
 * together with the port that the server picked. The last test adds a manifest and a page template
 * to those folders, so what it expects beforehand holds only while no other test writes them.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createApp, type ServerHandle } from './app'

const folder = mkdtempSync(join(tmpdir(), 'downloads-'))
const [updatesDir, publicDir] = [join(folder, 'updates'), join(folder, 'public')]
let app: ServerHandle
let port: number

beforeAll(async () => {
  mkdirSync(updatesDir)
  mkdirSync(join(publicDir, 'assets'), { recursive: true })
  // Lies one level above the updates folder: the paths with `..` below point at it, and a 200 for
  // one of them would mean a way out of the folder.
  writeFileSync(join(folder, 'secret.yml'), 'secret')
  writeFileSync(join(updatesDir, 'setup-1.2.exe'), '0123456789')
  writeFileSync(join(updatesDir, 'empty.bin'), '')
  writeFileSync(join(publicDir, 'assets', 'logo.PNG'), 'png')
  writeFileSync(join(publicDir, 'assets', 'notes.txt'), 'no type')
  // Without threads everything runs in the test's own process; port 0 lets the system pick a free
  // one.
  app = await createApp(join(folder, 'quorvel.db'), { workersDir: null, updatesDir, publicDir })
  port = await app.listen(0, '127.0.0.1')
})
afterAll(async () => {
  await app.close()
  rmSync(folder, { recursive: true })
})

/** As a browser would not: the path goes out as it is written. */
const get = (path: string, range = '', method = 'GET') =>
  new Promise<{ status: number; text: string; headers: Record<string, unknown> }>((resolve, reject) => {
    const headers = range ? { Range: range } : {}
    request({ port, host: '127.0.0.1', path, method, headers }, answer => {
      let text = ''
      answer.on('data', bytes => (text += bytes))
      answer.on('end', () => resolve({ status: answer.statusCode!, text, headers: answer.headers }))
    })
      .on('error', reject)
      .end()
  })

// Both ends of a range count, so 2-4 is three of the ten bytes. Several ranges at once are
// answered with the whole file.
test.each([
  ['', 200, '0123456789', undefined],
  ['bytes=2-4', 206, '234', 'bytes 2-4/10'],
  ['bytes=0-0', 206, '0', 'bytes 0-0/10'],
  ['bytes=7-', 206, '789', 'bytes 7-9/10'],
  ['bytes=7-99', 206, '789', 'bytes 7-9/10'],
  ['bytes=-3', 206, '789', 'bytes 7-9/10'],
  ['bytes=-0', 416, '', 'bytes */10'],
  ['bytes=10-', 416, '', 'bytes */10'],
  ['bytes=0-1,3-4', 200, '0123456789', undefined],
])('an installer asked for as "%s" answers %i', async (range, status, text, contentRange) => {
  const answer = await get('/updates/setup-1.2.exe', range)
  expect([answer.status, answer.text, answer.headers['content-range']]).toEqual([status, text, contentRange])
})

// `notes.txt` exists and is still refused, because its extension has no entry among the asset
// types.
test.each([
  ['/updates/..%2Fsecret.yml', 404],
  ['/updates/%2e%2e%2fsecret.yml', 404],
  ['/updates/../secret.yml', 404],
  ['/updates/%', 404],
  ['/updates/missing.exe', 404],
  ['/updates/empty.bin', 200],
  ['/assets/logo.PNG', 200],
  ['/assets/notes.txt', 404],
])('%s answers %i', async (path, status) => {
  expect((await get(path)).status).toBe(status)
})

test('the page offers the newest release once there is one', async () => {
  expect((await get('/')).text).toContain('The new version is on its way.')
  expect((await get('/download')).text).toContain('no_release')
  // The trailing space, the CRLF and the quotes must all be gone from what the page and the
  // redirect show. Ten bytes round to 0 MB.
  writeFileSync(join(updatesDir, 'latest.yml'), "version: 1.2 \r\npath: 'setup-1.2.exe'\r\n")
  writeFileSync(join(publicDir, 'index.html'), '<main>{{DOWNLOAD}}</main>')
  expect((await get('/')).text).toMatch(
    /^<main><a class="get" href="\/download">.* 1\.2 · 0 MB<\/small><\/main>$/,
  )
  const { status, headers } = await get('/download')
  expect([status, headers.location]).toEqual([302, '/updates/setup-1.2.exe'])
  expect(await get('/', '', 'HEAD')).toMatchObject({ status: 200, text: '' })
  expect((await get('/', '', 'POST')).status).toBe(404)
})
