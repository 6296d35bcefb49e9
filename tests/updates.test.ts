// Program updates: an installed program fetches a newer version, and puts only a whole and right file in its place.
import { createHash } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { UpdateInfo } from '../src/bridge'
import { type Program, startProgram, until } from './program'

let program: Program
let page: Page
let feed: Server
/**
 * Read when a request comes in, so it can be filled after the program has started: the script
 * needs program.folder, which is not known before.
 */
let installer: Buffer
let manifest = ''

/**
 * The hash covers the bytes given here, not what the feed sends, so describing other bytes than
 * the installer's makes a mismatch.
 */
const describe = (version: string, file: Buffer) =>
  `version: ${version}\npath: 'setup-${version}.bin'\nsha512: ${createHash('sha512').update(file).digest('base64')}\n`

beforeAll(async () => {
  manifest = describe('0.0.9', Buffer.from('old'))
  // Both answers are read at request time, so assigning manifest changes what the next check
  // finds. The address given to the program ends in two slashes; a path that kept them would begin
  // with //updates/ and get 404.
  feed = createServer((request, response) => {
    const isThere = request.url!.startsWith('/updates/')
    const body = request.url!.endsWith('/latest.yml') ? manifest : installer
    response.writeHead(isThere ? 200 : 404, { 'content-length': body.length }).end(body)
  })
  await new Promise<void>(resolve => feed.listen(0, '127.0.0.1', resolve))
  const { port } = feed.address() as AddressInfo
  program = await startProgram({
    isInstalled: true,
    env: { QUORVEL_UPDATE_URL: `http://127.0.0.1:${port}//` },
  })
  // It only tells that it ran, and how.
  installer = Buffer.from(`#!/bin/sh\necho "$@" > '${join(program.folder, 'installed')}'\n`)
  page = await program.window()
})
afterAll(async () => {
  feed?.close()
  await program?.stop()
})

const info = () => page.evaluate(() => globalThis.quorvel!.update.info())
const check = () => page.evaluate(() => globalThis.quorvel!.update.check())
const becomes = (status: UpdateInfo['status']) => until(async () => (await info()).status === status, status)

test('a file that is not the one described is never kept; the right one is installed when all pages agree', async () => {
  await becomes('latest')
  manifest = describe('9.1.0', Buffer.from('another file'))
  await check()
  await becomes('error')
  expect(await page.evaluate(() => globalThis.quorvel!.update.state())).toBeNull()
  expect(existsSync(join(program.data, 'updates/setup-9.1.0.bin'))).toBe(false)

  manifest = describe('9.1.0', installer)
  // The list hangs on globalThis because a later evaluate has to read it. The beforeunload handler
  // makes this page object to closing, which brings up the question answered below.
  await page.evaluate(() => {
    const heard: unknown[] = []
    Object.assign(globalThis, { heard })
    globalThis.quorvel!.update.onReady(version => heard.push(version))
    addEventListener('beforeunload', event => event.preventDefault())
  })
  await check()
  await becomes('ready')
  expect(await info()).toEqual({ status: 'ready', enabled: true, version: '9.1.0', percent: 100 })
  await until(() => page.evaluate(() => (globalThis as any).heard.at(-1) === '9.1.0'))

  // With void, evaluate returns at once instead of waiting for install to settle, which may take
  // until the question is answered or the program is gone.
  const install = () => page.evaluate(() => void globalThis.quorvel!.update.install())
  program.answer({ kind: 'message', answer: 1 })
  await install()
  await until(() => program.log().length === 1, 'the question about unsaved changes')
  expect(await info()).toMatchObject({ status: 'ready' })
  expect(existsSync(join(program.folder, 'installed'))).toBe(false)

  // Listened for before installing, since an exit that came earlier would be missed.
  const ended = new Promise(resolve => program.process.once('exit', resolve))
  program.answer({ kind: 'message', answer: 0 })
  await install()
  expect(await ended).toBe(0)
  // The shell creates the file before echo fills it. An empty string is falsy, so waiting goes on
  // until the switches are written.
  const switches = await until(
    () =>
      existsSync(join(program.folder, 'installed')) &&
      readFileSync(join(program.folder, 'installed'), 'utf8'),
  )
  expect(switches).toBe(`--silent --folder=${join(program.root, 'program')}/ --start\n`)
})
