// The bridge: every member answers in a real window.
import { existsSync, readdirSync, readFileSync, truncateSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { userInfo } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Bridge } from '../src/bridge'
import { MAX_OPEN_BYTES } from '../src/main/settings'
import { type Program, startProgram, until } from './program'

/**
 * The body of every web answer below but the large one; its length is what fetchImage has to
 * report.
 */
const PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

/**
 * One program and one page serve all tests, which run in order and build on each other: files
 * saved by one are the recent files of a later one.
 */
let program: Program
let page: Page
let web: Server
let site = ''

beforeAll(async () => {
  // The path picks the answer: /none gives a 404, /large one byte more than 20 MiB, and anything
  // without a type of its own is plain text.
  web = createServer((request, response) => {
    // The parameter after the PNG type is there to see that it is cut off. The SVG path sends the
    // same PNG bytes, so only the type tells them apart.
    const types: Record<string, string> = { '/a.png': 'image/png; x=1', '/a.svg': 'image/svg+xml' }
    const type = types[request.url!] ?? 'text/plain'
    response.writeHead(request.url === '/none' ? 404 : 200, { 'content-type': type })
    response.end(request.url === '/large' ? Buffer.alloc(20 * 1024 * 1024 + 1) : PNG)
  }).listen(0, '127.0.0.1')
  program = await startProgram()
  // Port 0 lets the system choose a free one. It is read only after the program has started, when
  // the server has its address.
  site = `http://127.0.0.1:${(web.address() as AddressInfo).port}`
  page = await program.window()
})
afterAll(async () => {
  // The program may be missing if the start has failed; the server is made before it and can be
  // closed in either case.
  web.close()
  await program?.stop()
})

/** Calls the bridge in the page; bytes come back as their length. */
function ask<T>(act: (bridge: Bridge, value: any) => T, value?: unknown): Promise<Awaited<T>> {
  // The function is sent as its source text and runs in the page, so it can use nothing from
  // around it here. Whatever it needs must come through value, which passes as JSON, with
  // undefined turning into null.
  const text = `(async () => {
    const answer = await (${act})(globalThis.quorvel, ${JSON.stringify(value ?? null)})
    return JSON.parse(JSON.stringify(answer ?? null, (_key, v) => v instanceof Uint8Array ? { bytes: v.length } : v))
  })()`
  // The answer passes through JSON too: three bytes arrive as { bytes: 3 }, and a missing answer
  // as null.
  return page.evaluate(text) as Promise<Awaited<T>>
}

test('the object has all its members', async () => {
  // A group such as files or show counts with each of its own members, anything else as one. Two
  // functions and a group of three make five.
  const count = await ask(bridge =>
    Object.values(bridge).reduce((sum, m) => sum + (typeof m === 'object' ? Object.keys(m).length : 1), 0),
  )
  expect(count).toBeGreaterThanOrEqual(84)
})

test('the session is kept for the run, and the local account signs in', async () => {
  const session = { serverUrl: 'https://a.example', token: 't', user: { id: '1', email: 'a@b.c', name: 'أ' } }
  expect(await ask(b => b.session.load())).toBeNull()
  await ask((b, s) => b.session.save(s), session)
  expect(await ask(b => b.session.load())).toEqual(session)
  // Never in the clear.
  const kept = join(program.data, 'session.bin')
  // The file is looked at only where there is one.
  if (existsSync(kept)) expect(readFileSync(kept, 'latin1')).not.toContain('a.example')
  await ask(b => b.session.clear())
  expect(await ask(b => b.session.load())).toBeNull()
  expect(await ask(b => b.localSession())).toMatchObject({ local: true, user: { name: userInfo().username } })
})

test('a page writes only where the user said', async () => {
  // Without an extension, so that the test can see the program add it.
  const path = join(program.folder, 'كتاب')
  const write = (where: string) => ask((b, p) => b.writeSavedFile(p, new Uint8Array([1, 2, 3])), where)
  // The path is refused although it lies in the test's own folder, because no dialog has returned
  // it yet.
  await expect(write(`${path}.xlsx`)).rejects.toThrow('path was not chosen')

  const kinds = [{ name: 'مستند', extensions: ['docx'] }]
  const choose = () => ask((b, k) => b.chooseSavePath('مستند بدون عنوان.docx', k), kinds)
  // With no answer laid ready, the dialog gives null, as when the user cancels it.
  expect(await choose()).toBeNull()
  program.answer({ kind: 'save', answer: path })
  expect(await choose()).toBe(`${path}.docx`)
  await write(`${path}.docx`)
  expect([...readFileSync(`${path}.docx`)]).toEqual([1, 2, 3])
  // Exactly one file may stand there, so a write that leaves a helper file behind fails as well.
  expect(readdirSync(program.folder)).toEqual(['كتاب.docx'])

  // The extension makes it a name that is taken: the user is asked, and chooses again.
  for (const answer of [path, `${path} 2`]) program.answer({ kind: 'save', answer })
  // The first path would become the name that was just written. The answer to the message leads
  // back to the dialog, which then takes the second path.
  program.answer({ kind: 'message', answer: 1 })
  expect(await choose()).toBe(`${path} 2.docx`)

  // The file is written under just the path that was chosen: it holds a PDF although its name ends
  // in .docx.
  await ask((b, p) => b.writeSavedPdf(p), `${path} 2.docx`)
  expect(readFileSync(`${path} 2.docx`, 'latin1').slice(0, 5)).toBe('%PDF-')
})

test('separate files go into one folder under names that it can hold', async () => {
  const save = () =>
    ask(b =>
      b.saveFilesToFolder([
        { name: 'أ/ب: 1', data: new Uint8Array([1]) },
        { name: '', data: new Uint8Array([2]), ext: 'eml' },
      ]),
    )
  expect(await save()).toBeNull()
  program.answer({ kind: 'folder', answer: program.folder })
  expect(await save()).toBe(2)
  // The slash and the colon become spaces, which leaves two before the 1. An empty name becomes
  // 'file', and without an ext the file is a docx.
  expect(readdirSync(program.folder)).toEqual(expect.arrayContaining(['أ ب  1.docx', 'file.eml']))
})

test('files are read as the user picks them, and later only those', async () => {
  const [data, other, picture] = ['data.csv', 'other.csv', 'صورة.png'].map(name => join(program.folder, name))
  // Three bytes each, which is the length that the answers below report.
  for (const path of [data, other, picture]) writeFileSync(path!, 'abc')
  const kinds = [{ name: 'ملف', extensions: ['csv'] }]

  expect(await ask((b, k) => b.openFile(k), kinds)).toBeNull()
  program.answer({ kind: 'open', answer: picture! })
  // The kinds only ask for csv, yet a picture that the user picks is still read.
  expect(await ask((b, k) => b.openFile(k, '/'), kinds)).toMatchObject({
    name: 'صورة.png',
    data: { bytes: 3 },
  })
  program.answer({ kind: 'open', answer: [data!, picture!] })
  expect(await ask((b, k) => b.openFiles(k), kinds)).toHaveLength(2)
  program.answer({ kind: 'open', answer: data! })
  // Only this way of opening gives the path along, which the page needs to read the file again
  // later.
  expect(await ask((b, k) => b.openDataFile(k), kinds)).toEqual({
    name: 'data.csv',
    path: data,
    data: { bytes: 3 },
  })

  expect(await ask((b, p) => b.readDataFile(p), data)).toEqual({ bytes: 3 })
  // It lies beside the file that was picked, but no dialog has returned it, so being in the same
  // folder is not enough.
  expect(await ask((b, p) => b.readDataFile(p), other)).toBeNull()
  expect(await ask(b => b.readDataFile('/etc/passwd'))).toBeNull()
  expect(await ask(b => b.takeIncomingFile())).toBeNull()
})

test('recent files are those that this app opened or saved', async () => {
  const path = join(program.folder, 'كتاب.docx')
  const recent = await ask(b => b.files.recent())
  // An array is matched with its length, so this is the only entry: neither the CSV files and the
  // picture nor the PDF saved above may be listed. The file comes from the test of saving, which
  // must have run before.
  expect(recent).toMatchObject([{ name: 'كتاب.docx', folder: program.folder }])
  expect(await ask((b, p) => b.files.read(p), path)).toMatchObject({ path, data: { bytes: 3 } })
  expect(await ask((b, p) => b.files.info(p), path)).toMatchObject({ size: 3 })
  expect(await ask(b => b.files.read('/etc/passwd'))).toBeNull()
  expect(await ask(b => b.files.info('/etc/passwd'))).toBeNull()
  await ask((b, p) => b.files.touch(p), path)
  await ask((b, p) => b.files.show(p), path)
  // The log of the program tells what would have been shown outside, so no window of the system
  // has to open for it.
  expect(program.log().at(-1)).toEqual({ kind: 'external', path })
  await ask((b, p) => b.files.forget(p), path)
  expect(await ask(b => b.files.recent())).toEqual([])
  expect(existsSync(await ask(b => b.files.documents()))).toBe(true)
})

test('the web answers in its limits, and other addresses open outside', async () => {
  const text = (address: string) => ask((b, a) => b.fetchText(a), address)
  // An error from the server is an answer with its status. Null is for what gives no answer at
  // all: too large, not a web address, or no connection.
  expect(await text(`${site}/none`)).toMatchObject({ ok: false, status: 404 })
  expect(await text(`${site}/large`)).toBeNull()
  expect(await text('file:///etc/passwd')).toBeNull()
  expect(await text('http://127.0.0.1:1/')).toBeNull()
  const image = (address: string) => ask((b, a) => b.fetchImage(a), address)
  expect(await image(`${site}/a.png`)).toEqual({ mime: 'image/png', data: { bytes: PNG.length } })
  // The server calls these bytes SVG, and that alone is enough to refuse them.
  expect(await image(`${site}/a.svg`)).toBeNull()

  for (const address of ['javascript:alert(1)', 'file:///etc/passwd', 'https://a.example/', 'mailto:a@b.c'])
    await ask((b, a) => b.openExternal(a), address)
  // Four addresses were tried and two may be in the log, in their order. Entries that carry a path
  // instead of an address are passed over.
  expect(program.log().filter(({ address }) => address)).toEqual([
    { kind: 'external', address: 'https://a.example/' },
    { kind: 'external', address: 'mailto:a@b.c' },
  ])
  // The colon in the subject cannot stay in a file name and becomes a space, so two stand before
  // the 1.
  expect(await ask(b => b.openMailDraft('رسالة: 1', new Uint8Array([65])))).toBe('')
  expect(program.log().at(-1)).toMatchObject({
    kind: 'mail',
    path: expect.stringMatching(/رسالة {2}1\.eml$/),
  })
})

test('windows are printed and photographed', async () => {
  expect(await ask(b => b.print())).toBe(true)
  // The job was logged with the path of its file, which is read here to see that a real PDF was
  // made.
  const job = program.log().at(-1)!
  expect(readFileSync(job.path!, 'latin1').slice(0, 5)).toBe('%PDF-')
  expect(await ask(b => b.captureWindow())).toMatch(/^data:image\/jpeg;base64,\/9j/)
  const pictures = await ask(b => b.listScreenshots())
  expect(pictures[0]).toMatchObject({ id: 'screen:0', image: expect.stringMatching(/^data:image\/png/) })
})

test('an overlay is printed in exactly its size, and reaches nothing', async () => {
  const print = (html: string) =>
    page.evaluate(async text => {
      const bytes = await globalThis.quorvel!.renderPdfOverlay(text, 612.5, 700.25)
      // The bytes come back as a string with one character for each. They are spread as arguments,
      // which works only for a small file.
      return String.fromCharCode(...bytes)
    }, html)
  // The paragraph is never closed: the HTML need not be complete to be printed.
  const pdf = await print(`<img src="${site}/a.png"><script>document.write('x'.repeat(99))</script><p>نص`)
  // The box lists left, bottom, right and top, so width and height are differences. The fractions
  // in 612.5 and 700.25 show that the size is not rounded to whole points.
  const [x, y, right, top] = /\/MediaBox \[([^\]]+)/.exec(pdf)![1]!.trim().split(' ').map(Number)
  expect([right! - x!, top! - y!]).toEqual([612.5, 700.25])
})

test('the clipboard is pasted into the field that has the focus', async () => {
  const pasted = await page.evaluate(async () => {
    const field = document.createElement('textarea')
    document.body.append(field)
    field.value = 'نص'
    field.select()
    document.execCommand('copy')
    // The field is emptied after copying but keeps the focus, so each of the two pastes adds the
    // word once, the second behind the first.
    field.value = ''
    await globalThis.quorvel!.paste()
    await globalThis.quorvel!.pasteAsText()
    const { value } = field
    field.remove()
    return value
  })
  expect(pasted).toBe('نصنص')
})

test('text without its looks is pasted once where the page takes it itself', async () => {
  const pasted = await page.evaluate(async () => {
    const field = document.createElement('div')
    field.contentEditable = 'true'
    field.innerHTML = '<b>نص</b>'
    document.body.append(field)
    getSelection()!.selectAllChildren(field)
    document.execCommand('copy')
    const types: string[] = []
    // The handler takes the paste over and notes its types. One entry means one event, and plain
    // text alone means that the bold of the copied word did not come along.
    field.addEventListener('paste', event => {
      event.preventDefault()
      types.push(event.clipboardData!.types.join())
    })
    await globalThis.quorvel!.pasteAsText()
    field.remove()
    return types
  })
  expect(pasted).toEqual(['text/plain'])
})

test('the menu of a text field mends a word, where the page has no menu of its own', async () => {
  // The field lies fixed in the top left corner, above everything else, so that the click below
  // surely lands on its misspelt word.
  const field = await page.evaluateHandle(() => {
    const made = document.createElement('textarea')
    made.style.cssText =
      'position: fixed; left: 0; top: 0; width: 300px; height: 100px; z-index: 9; direction: ltr'
    made.value = 'documant'
    document.body.append(made)
    return made
  })
  await page.mouse.click(20, 12, { button: 'right' })
  await page.waitForFunction(() => document.body.nextElementSibling) // the menu, closed to scripts
  // Scripts cannot reach into the menu, so the keyboard has to choose the entry.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  // The word changes some time after the key, so the test waits for it instead of looking once.
  await until(() => field.evaluate(({ value }) => value === 'document'), 'the word')
  await field.evaluate(made => made.remove())
})

test('speech that cannot be heard is told as such', async () => {
  expect(await ask(b => b.show.speechLangs())).toBeInstanceOf(Array)
  const line = await page.evaluate(async () => {
    const { show } = globalThis.quorvel!
    // The listener is set before speech starts, otherwise an early line would be missed. The
    // promise keeps the first line and ignores later ones.
    const first = new Promise(resolve => {
      show.onSpeech(resolve)
    })
    await show.speechStart('ar-XX')
    await show.speechStop()
    return first
  })
  expect(line).toMatchObject({ kind: 'E', text: expect.stringContaining('ar-XX') })
})

test('the system is described, and what it lacks is left out quietly', async () => {
  expect(await ask(b => b.diagnostics())).toMatchObject({ app: await ask(b => b.version), platform: 'linux' })
  expect(await ask(b => b.show.displays())).toMatchObject([
    { label: 'Display 1', primary: true, current: true },
  ])
  // The member has to be missing altogether here, so that a page can tell by looking that it
  // cannot dictate.
  expect(await ask(b => b.dictate === undefined)).toBe(true)
  // These two calls have no result to check; it is enough that they do not fail.
  await ask(b => b.setSpellcheck(true))
  await ask(b => b.setWindowChrome('brand', { color: '#0f6e6e', symbolColor: '#ffffff' }))
})

test('a video is filmed in a page that nobody sees, in the order of its times', async () => {
  const film = await page.evaluate(async () => {
    const { video } = globalThis.quorvel!
    const deck = { theme: 'plain', slides: [{ id: 'a', layout: 'blank', els: [] }] }
    const payload = { deck, secs: 1, useTimings: false }
    const frames: Uint8Array[] = []
    const heard: [string, number][] = []
    // push returns the new length, which is never 0, so the second push always runs. Both
    // listeners write into heard, which thus keeps frames and reports in the order of their
    // arrival.
    const stop = video.onFrame((frame, at) => frames.push(frame) && heard.push(['frame', at]))
    let unheard = (): unknown => undefined
    // Settles at the first 'done' or 'failed', so a film that fails ends the wait as well and
    // shows in the reports.
    const ended = new Promise(resolve => {
      unheard = video.onReport(({ kind }, at) => {
        heard.push([kind, at])
        if (kind === 'done' || kind === 'failed') resolve(kind)
      })
    })
    video.report({ kind: 'done' }) // from a page without a job: dropped
    // Not awaited, so that the cancel comes while this start is still under way; the extra MiB
    // makes its payload larger.
    void video.start(320, 240, { ...payload, bytes: new Uint8Array(2 ** 20) })
    await video.cancel() // before its id has come
    // The size lies outside the limits on both sides: 4000 wide comes down to 3840, and 100 high
    // goes up to 240.
    await video.start(4000, 100, payload)
    await ended
    stop()
    unheard()
    const { width, height } = await createImageBitmap(new Blob([frames[0]! as BlobPart]))
    const times = heard.filter(([kind]) => kind !== 'slide' && kind !== 'done').map(([, at]) => at)
    const reports = heard.map(([kind]) => kind).filter(kind => kind !== 'frame')
    // The first has nothing before it, and equal times are allowed.
    const inOrder = times.every((at, i) => !i || at >= times[i - 1])
    return { width, height, reports, inOrder, payload: await video.payload() }
  })
  // One 'ready' and one 'done' mean that neither the cancelled film nor the stray report was
  // heard. The payload is null once no job is left.
  expect(film).toEqual({
    width: 3840,
    height: 240,
    reports: ['ready', 'slide', 'done'],
    inOrder: true,
    payload: null,
  })
})

test('200 MiB pass both ways unchanged, one byte more is too much', async () => {
  const path = join(program.folder, 'large.bin')
  program.answer({ kind: 'save', answer: path })
  program.answer({ kind: 'open', answer: path })
  const same = await page.evaluate(async size => {
    const bridge = globalThis.quorvel!
    const bytes = new Uint8Array(size)
    // Marks every 4099th byte with the low eight bits of its position: 4099 gives 3 and 8198 gives
    // 6. As the step is no round number, blocks that are lost or swapped would show.
    for (let i = 0; i < size; i += 4099) bytes[i] = i
    await bridge.writeSavedFile((await bridge.chooseSavePath('a.bin', []))!, bytes)
    const { data } = (await bridge.openFile([]))!
    // The buffer has to be just as long as the data, so the bytes are not a window onto something
    // larger. The comparison stays in the page, and only its result crosses over.
    return (
      data.length === size && data.buffer.byteLength === size && data.every((byte, i) => byte === bytes[i])
    )
  }, MAX_OPEN_BYTES)
  expect(same).toBe(true)

  // Lengthens the file by one zero byte, which puts it just past the limit.
  truncateSync(path, MAX_OPEN_BYTES + 1)
  program.answer({ kind: 'open', answer: path })
  await expect(ask(b => b.openFile([]))).rejects.toThrow('too_large')
})
