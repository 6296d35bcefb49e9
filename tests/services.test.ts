// The host's services in real windows: words, fonts and translation, with a small web of their own.
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Bridge } from '../src/bridge'
import { type Program, startProgram, until } from './program'

/**
 * The bytes sent back for any `.ttf` address, whatever family or weight it names. That lets the
 * tests compare a plain length or a letter width without caring which font was asked for. The path
 * is relative, so it depends on the directory the tests run from.
 */
const FONT = readFileSync('resources/fonts/Cousine-Regular.ttf')

/**
 * One run of the program serves all tests of the file, and they build on each other: the web font
 * test asks for the sheet window that the password test opened, so their order matters.
 */
let program: Program
let page: Page
let web: Server
let site = ''
/**
 * Path and query of the requests in order of arrival. A test notes the length before a step and
 * looks at what was added, which also proves that a step made no request at all.
 */
const asked: string[] = []

/** A service for fonts and one for translation. */
function answer(address: string): [number, string, string | Buffer] {
  // `request.url` holds a path and query without a host, which `URL` refuses unless it is given a
  // base.
  const url = new URL(address, site)
  const family = url.searchParams.get('family') ?? ''
  // Tested before the path, so such a family already fails at its stylesheet.
  if (family.startsWith('Nowhere')) return [400, 'text/plain', 'no such family']
  if (url.pathname === '/css') {
    // A family arrives as `Open Sans:ital,wght@0,400;0,700;1,400`. The part after `@` splits into
    // three faces, and `1,400` becomes an italic rule of weight 400.
    const faces = family.split('@')[1]!.split(';')
    const rules = faces.map(face => {
      const [italic, weight] = face.split(',')
      // For `Busy` the stylesheet is in order, but its font address does not end in `.ttf` and so
      // falls through to the sign-in page, with status 200. The caller has to notice from the
      // content that this is no font.
      const file = family.startsWith('Busy') ? 'sign-in' : `${weight}.ttf`
      // Two sources are given, the first on a foreign host. The request count in the web font test
      // holds only if the files are taken from the second one, under `site`.
      return `@font-face { font-family: 'x'; font-style: ${italic === '1' ? 'italic' : 'normal'};
        font-weight: ${weight}; src: url(https://elsewhere.example/a.ttf) url(${site}/${file}) }`
    })
    return [200, 'text/css', rules.join('\n')]
  }
  if (url.pathname.endsWith('.ttf')) return [200, 'font/ttf', FONT]
  if (url.pathname !== '/translate') return [200, 'text/html', '<html>Please sign in first</html>']
  const text = url.searchParams.get('q')!
  // The ways a translation can fail: `busy` fails by its status, while `page` and `quota` come
  // with status 200 and are told apart by their body alone. Other texts are answered with the
  // length that arrived, which shows how much of a long text was sent.
  if (text === 'busy') return [429, 'text/plain', '']
  if (text === 'page') return [200, 'text/html', '<html>']
  const translatedText = text === 'quota' ? 'MYMEMORY WARNING: YOU USED ALL' : `${text.length} كلمة`
  return [
    200,
    'application/json',
    JSON.stringify({ responseStatus: '200', responseData: { translatedText } }),
  ]
}

beforeAll(async () => {
  web = createServer((request, response) => {
    // Decoded so that the tests can compare readable text. `decodeURIComponent` leaves a plus sign
    // as it is, hence `Open+Sans` in the expected address.
    asked.push(decodeURIComponent(request.url!))
    const [status, type, body] = answer(request.url!)
    response.writeHead(status, { 'content-type': type }).end(body)
  })
  // Port 0 lets the system choose a free port. It can be read once the server listens, so this
  // wait must come before `site` is put together, and `site` before the program starts, because
  // its environment carries the addresses.
  await new Promise<void>(resolve => web.listen(0, '127.0.0.1', resolve))
  site = `http://127.0.0.1:${(web.address() as AddressInfo).port}`
  program = await startProgram({
    env: {
      QUORVEL_FONTS_URL: `${site}/css`,
      QUORVEL_FONT_FILES_URL: site,
      QUORVEL_TRANSLATE_URL: `${site}/translate`,
      QUORVEL_UPDATE_URL: site,
      LC_ALL: 'ar_EG.UTF-8',
    },
  })
  page = await program.window()
})
afterAll(async () => {
  // The question marks matter when `beforeAll` failed halfway: what was not started is skipped,
  // and the first error stays the one that is reported.
  web?.close()
  await program?.stop()
})

function ask<T>(act: (bridge: Bridge, value: any) => T, value?: unknown, where = page): Promise<Awaited<T>> {
  // The function travels to the page as source text, so it cannot use variables from around it;
  // whatever it needs must come through `value`, which has to survive JSON. A missing value
  // arrives as null. If the call gives a promise, `evaluate` waits for it.
  const text = `(${act})(globalThis.quorvel, ${JSON.stringify(value ?? null)})`
  return where.evaluate(text) as Promise<Awaited<T>>
}

test('pages and their workers know how the computer writes dates', async () => {
  const locales = page.evaluate(async () => {
    const code = 'postMessage(Intl.DateTimeFormat().resolvedOptions().locale)'
    // A worker has a global scope of its own, which a change to the page's `Intl` would not reach,
    // so it is asked separately. Building it from a blob needs no file. The expected `ar-EG` comes
    // from `LC_ALL` in `beforeAll`.
    const worker = new Worker(URL.createObjectURL(new Blob([code])))
    const { data } = await new Promise<MessageEvent>(resolve => {
      worker.onmessage = resolve
    })
    return [Intl.DateTimeFormat().resolvedOptions().locale, data]
  })
  expect(await locales).toEqual(['ar-EG', 'ar-EG'])
})

test('both languages are checked, and words added at the same moment all stay', async () => {
  const words = ['كتاب', 'كتااب', '٢٠٢٤', 'house', 'huose', 'huose', 'والمدرسة', "don't", 'وPython']
  // The answer keeps the order and the repeats of the input: `huose` was given twice and is
  // reported twice. Digits, an Arabic word with its prefixes and a Latin word behind an Arabic
  // prefix pass.
  expect(await ask((b, w) => b.spell.check(w), words)).toEqual(['كتااب', 'huose', 'huose'])
  expect(await ask(b => b.spell.check([]))).toEqual([])
  expect(await ask(b => b.spell.suggest('huose'))).toContain('house')
  expect(await ask(b => b.spell.suggest('المدرصة'))).toContain('المدرسة')
  expect(await ask(b => b.spell.suggest('وPyhton'))).toContain('وPython')

  const own = ['Slidmere', 'كتااب', 'huose', 'Gridmont', 'Slidmere']
  // The five additions start together, so a dictionary that read and rewrote its file for each
  // without waiting would lose some. `Slidmere` is given twice, and the file must hold the first
  // four words, in order and without the repeat.
  await ask((b, w) => Promise.all(w.map((word: string) => b.spell.add(word))), own)
  expect(await ask((b, w) => b.spell.check(w), words.concat(own))).toEqual([])
  const kept = join(program.data, 'personal-dictionary.json')
  expect(readFileSync(kept, 'utf8')).toBe(JSON.stringify(own.slice(0, 4)))
})

test('spelling, thesaurus and hashes never hold the host', async () => {
  const slowest = await page.evaluate(async () => {
    const bridge = globalThis.quorvel!
    let busy = true
    const words = Array.from({ length: 100_000 }, (_, i) => `word${i}`)
    const work = Promise.all([
      bridge.spell.check(words),
      bridge.spell.suggest('واستخدامتهما'),
      bridge.thesaurus('happy'),
      bridge.protectionHash('a'),
    ]).finally(() => {
      // In `finally`, so the measuring loop ends even if one of the jobs fails; `await work` then
      // raises that failure.
      busy = false
    })
    const times: number[] = []
    // `busy` cannot change before the first `await`, so at least one time is measured.
    // `update.state()` is a small request whose answer is delayed if the host is held up by the
    // four jobs.
    while (busy) {
      const start = performance.now()
      await bridge.update.state()
      times.push(performance.now() - start)
      await new Promise(resolve => setTimeout(resolve, 5))
    }
    await work
    // The 95th percentile, so that a few stray delays do not fail the test. With 50 times the
    // index is 47, and the two slowest are passed over.
    return times.sort((a, b) => a - b)[Math.floor(times.length * 0.95)]!
  })
  expect(slowest).toBeLessThan(100)
})

test('the thesaurus finds inflected words and words written without vowel signs', async () => {
  // `toMatchObject` compares the length of arrays as well, so exactly one meaning is expected here
  // and exactly two for the Arabic word below.
  expect(await ask(b => b.thesaurus('Cities'))).toMatchObject({ entry: 'city', meanings: [{ pos: 'اسم' }] })
  const found = await ask(b => b.thesaurus('تحاب'))
  expect(found).toMatchObject({ entry: 'تحابّ', meanings: [{ pos: 'فعل' }, { pos: 'مصدر' }] })
  expect(await ask(b => b.thesaurus('zzzz'))).toBeNull()
})

test('a word processor hashes passwords as Word does, a spreadsheet the bare ones', async () => {
  // Worked out with another program from the published algorithm.
  const salt = 'AAECAwQFBgcICQoLDA0ODw=='
  const word = 'zSViQTZZkgb6lsOMrmMptQGwJQFzgT20w2v9BTDj/fEq0fzZU/xgF9/oXKRxzRAF1Ce9k7x77MgJpsvdFf0eCA=='
  const plain = 'LpV7cvgf4KtLqmWqIlrFPqowX/Sy4vyKJ6QssAWIYfEdFn1amp/ti6gx/+7HkW9hWDBLEZPqYm0zI+eDWnmQrg=='
  // The same password and salt go to both windows. The first answers with its own form as `hash`
  // and adds the bare one as `plain`; the sheet gives that bare one as its `hash`, with no third
  // field.
  const hash = (where: Page) => ask((b, s) => b.protectionHash('Example', s), salt, where)
  expect(await hash(page)).toEqual({ hash: word, salt, plain })
  await ask(b => b.openApp('sheet'))
  expect(await hash(await program.window('sheet'))).toEqual({ hash: plain, salt })
  const [one, other] = await ask(b => Promise.all([b.protectionHash(''), b.protectionHash('')]))
  // Without a salt from the caller the same empty password gives two different hashes, so the salt
  // may not be fixed.
  expect(one.hash).not.toBe(other.hash)
})

test('translation answers a text or why there is none', async () => {
  const translate = (text: string, to = 'ar') => ask((b, [t, l]) => b.translate(t, 'en', l), [text, to])
  // The small service answers with the length it received: 600 letters go in and 500 arrive, so a
  // long text is cut before it is sent.
  expect(await translate('a'.repeat(600))).toEqual({ text: '500 كلمة' })
  expect(asked.at(-1)).toMatch(/&langpair=en\|ar$/)
  const before = asked.length
  expect(await translate('a', 'arabic')).toEqual({ error: 'language' })
  // A language that is not accepted is refused before anything is sent, so the list of requests
  // has not grown.
  expect(asked).toHaveLength(before)
  expect(await translate('busy')).toEqual({ error: 'limit' })
  expect(await translate('quota')).toEqual({ error: 'limit' })
  expect(await translate('page')).toEqual({ error: 'network' })
})

test('a web font is fetched once for all windows and drawn in both', async () => {
  const windows = [page, await program.window('sheet')]
  for (const window of windows)
    await window.evaluate(() => {
      // Kept on the page's global object because a later `evaluate` is a separate call and could
      // not see a local variable of this one.
      const heard: string[] = []
      Object.assign(globalThis, { heard })
      globalThis.quorvel!.fonts.onAdded(family => heard.push(family))
    })
  const before = asked.length
  // Of these six variants, 400, 700 and 400i reach the address of the stylesheet, where the last
  // becomes `1,400`.
  const variants = ['300', '400', '700', '900', '400i', 'bold']
  const download = (family: string, where = page) =>
    ask((b, [f, v]) => b.fonts.download(f, v), [family, variants], where)
  expect(await Promise.all(windows.map(window => download('Open Sans', window)))).toEqual([true, true])
  const requests = asked.slice(before)
  expect(requests[0]).toBe('/css?family=Open+Sans:ital,wght@0,400;0,700;1,400')
  // One stylesheet and three font files, although two windows asked at the same moment: the second
  // request must join the first. Regular and italic 400 share an address here and are still
  // fetched separately.
  expect(requests).toHaveLength(4)
  expect(existsSync(join(program.data, 'fonts/Open_Sans/400i.ttf'))).toBe(true)

  for (const window of windows) {
    await until(() => window.evaluate('heard.length'))
    expect(await ask(b => b.fonts.downloaded(), null, window)).toMatchObject([
      { family: 'Open Sans', faces: expect.arrayContaining([{ weight: 400, style: 'italic' }]) },
    ])
    const width = await window.evaluate(async () => {
      const face = new FontFace('Fetched', 'url(/quorvel-font/Open_Sans/700.ttf)')
      // The face has to be loaded before it is used, as a canvas draws with another font rather
      // than wait. Three letters at 100 pixels give 3 × 0.6 × 100 = 180, with less than half a
      // pixel of tolerance.
      document.fonts.add(await face.load())
      const context = document.createElement('canvas').getContext('2d')!
      context.font = '100px Fetched'
      return context.measureText('iii').width
    })
    expect(width).toBeCloseTo(180, 0) // every letter of this font is 0.6 wide
  }

  // The service refuses `Nowhere` and sends web pages for `Busy`. It would answer the last two
  // like any other family, so these must be turned down for their names.
  for (const family of ['Nowhere', 'Busy', '../etc', 'Noto-Sans']) expect(await download(family)).toBe(false)
  expect(await ask(b => b.fonts.downloaded())).toHaveLength(1)
  // The file really exists, but beside the family folders and not in one, so the 404 below is not
  // due to a missing file. Likewise `Open_Sans/400.ttf` exists, and the added query alone must
  // make its address fail.
  writeFileSync(join(program.data, 'fonts/secret.ttf'), 'x')
  const status = (path: string) => page.evaluate(async p => (await fetch(p)).status, `/quorvel-font/${path}`)
  for (const path of ['Open_Sans/400.ttf?a', 'Open_Sans/500.ttf', 'secret.ttf', '..%2Ffonts/400.ttf'])
    expect(await status(path)).toBe(404)
  // Files take along what is listed here: the program's own fonts, and what was downloaded.
  const listed = await page.evaluate(async () => (await fetch('/quorvel-font/faces.json')).json())
  const families = listed.map((font: { family: string }) => font.family)
  expect(families).toEqual(expect.arrayContaining(['Noto Naskh Arabic', 'Open Sans']))
  expect(await status('Noto_Naskh_Arabic/700.ttf')).toBe(200)
})

test('previews hold the letters of the name; installed fonts have their own names', async () => {
  const preview = (family: string) =>
    ask((b, f) => b.fonts.preview(f, ['400', '700']).then(bytes => bytes?.length ?? null), family)
  // Only the length is brought back from the page, and `null` stands for no preview. The
  // stylesheet is asked for the first variant alone, with the family name as the text whose
  // letters are needed; a second preview makes no request.
  expect(await preview('Roboto Mono')).toBe(FONT.length)
  expect(asked.filter(address => address.endsWith('@0,400&text=Roboto Mono'))).toHaveLength(1)
  const before = asked.length
  expect(await preview('Roboto Mono')).toBe(FONT.length)
  expect(asked).toHaveLength(before)
  expect(await preview('Nowhere')).toBeNull()
  expect(await ask(b => b.fonts.system())).toEqual(expect.arrayContaining(['Amiri', 'Carlito']))
})

test('known font names draw with their twins, in the page and in pictures', async () => {
  // The computed style of an element would merely repeat the name that was asked for. The
  // browser's debugging protocol tells which fonts really drew the letters, once its `DOM` and
  // `CSS` domains are enabled.
  const client = await page.context().newCDPSession(page)
  await client.send('DOM.enable')
  await client.send('CSS.enable')
  const twins = {
    Calibri: 'Carlito',
    Cambria: 'Caladea',
    Arial: 'Arimo',
    'Times New Roman': 'Tinos',
    'Courier New': 'Cousine',
  }
  const arabic = {
    'Segoe UI': 'Vazirmatn',
    Tahoma: 'Vazirmatn',
    'Sakkal Majalla': 'Markazi Text',
    'Traditional Arabic': 'Scheherazade New',
    'Simplified Arabic': 'Noto Naskh Arabic',
    'Arabic Typesetting': 'Amiri',
    Arial: 'Noto Naskh Arabic', // whose twin has no Arabic letters
  }
  const drawn = async (text: string, family: string) => {
    await page.evaluate(
      ([t, f]) => {
        document.body.innerHTML = `<p id="sample" style="font: 20px '${f}'">${t}</p>`
      },
      [text, family],
    )
    // Replacing the body makes earlier node ids useless, so the document is fetched anew each
    // time. If two fonts share the text, their names are joined with a comma and match no single
    // twin.
    const { root } = await client.send('DOM.getDocument')
    const { nodeId } = await client.send('DOM.querySelector', { nodeId: root.nodeId, selector: '#sample' })
    const { fonts } = await client.send('CSS.getPlatformFontsForNode', { nodeId })
    return fonts.map(font => font.familyName).join()
  }
  for (const [family, twin] of Object.entries(twins))
    await expect.poll(() => drawn('Text', family)).toBe(twin)
  for (const [family, twin] of Object.entries(arabic))
    await expect.poll(() => drawn('كتاب', family)).toBe(twin)

  /** The width of a line in an SVG picture, by its darkest columns. */
  const widthInPicture = (family: string) =>
    page.evaluate(async name => {
      const picture = new Image()
      // An SVG inside an image is a document of its own and does not see the fonts that the page
      // declares, so the twins have to work there too. The bar at the end of the line gives a
      // clear last column to measure.
      picture.src = `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="900" height="80">
        <text x="0" y="50" font-size="40" font-family="${name}">|Illicit كتاب جديد|</text></svg>`)}`
      await picture.decode()
      const canvas = new OffscreenCanvas(900, 80)
      const context = canvas.getContext('2d')!
      context.drawImage(picture, 0, 0)
      const { data } = context.getImageData(0, 0, 900, 80)
      let last = 0
      // Starting at 3 in steps of 4 reads the alpha bytes, which are zero where nothing was drawn.
      // `i >> 2` is the pixel and its remainder by 900 the column: byte 3607 belongs to pixel 901,
      // thus column 1 of the second row.
      for (let i = 3; i < data.length; i += 4) if (data[i]! > 99) last = Math.max(last, (i >> 2) % 900)
      return last
    }, family)
  // `Arial` is in both tables and the later spread would win, so its Latin twin is put back: in a
  // picture it is compared with `Arimo`. The family stands in both arrays so that a failure names
  // it.
  for (const [family, twin] of Object.entries({ ...twins, ...arabic, Arial: 'Arimo' }))
    expect([family, await widthInPicture(family)]).toEqual([family, await widthInPicture(twin)])
  // Without this, the comparisons above would also pass if pictures ignored the family and drew
  // every line with one font.
  expect(await widthInPicture('Traditional Arabic')).not.toBe(await widthInPicture('Segoe UI'))
})

test('the language is kept, and a change reloads the windows', async () => {
  const file = join(program.data, 'language.json')
  await ask(b => b.setLanguage('en', false))
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ lang: 'en' })
  // The wait begins before the language is changed, so the load event cannot slip by. The call
  // itself is not awaited, since the reload may cut off its answer.
  const loaded = page.waitForEvent('load')
  void ask(b => b.setLanguage('ar', true)).catch(() => undefined) // the page is gone before the answer
  await loaded
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ lang: 'ar' })
})

test('a program that runs from its sources offers no updates, quietly', async () => {
  page = await program.window()
  const off = { status: 'off', enabled: true, version: null, percent: 0 }
  expect(await ask(b => b.update.info())).toEqual(off)
  // Both calls have to end without an error even though updates are off, and the last line of the
  // test checks that they left no message. The switch for updates is still stored in this state.
  await ask(b => b.update.check())
  await ask(b => b.update.install())
  expect(await ask(b => b.update.setEnabled(false))).toEqual({ ...off, enabled: false })
  expect(JSON.parse(readFileSync(join(program.data, 'updates.json'), 'utf8'))).toEqual({ enabled: false })
  expect(await ask(b => b.update.state())).toBeNull()
  expect(program.output).not.toContain('[update]')
})
