// Windows: opening, arranging, closing, quitting, and coming back after a crash.

import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, expect, test, vi } from 'vitest'
import { x11 } from '../src/shell/x11'
import { type OutsideProgram, run, runSync } from './outside'
import { type Program, type StartOptions, startProgram, until } from './program'

const SHEET_ID = '11111111-1111-8111-8111-111111111111'

/**
 * Set anew by `start` in each test. `tool`, and with it `shown`, reads the display from it at the
 * time of the call, so neither can be used before `start` has finished.
 */
let program: Program
const start = async (options?: StartOptions) => {
  program = await startProgram(options)
}
afterEach(() => program?.stop())

const tool = (name: OutsideProgram, ...args: string[]) =>
  runSync(name, args, { env: { ...process.env, DISPLAY: program.display } }).trim()

/** What the window manager shows. */
const shown = () => tool('wmctrl', '-l').split('\n').filter(Boolean)

const boundsOf = (page: Page) =>
  page.evaluate(() => ({ x: screenX, y: screenY, width: outerWidth, height: outerHeight }))

/** In place of the answer given before. */
const answerClose = (page: Page, answer: 'wait' | 'close' | 'cancel') =>
  page.evaluate(given => {
    const scope = globalThis as { stopAnswering?: () => void }
    scope.stopAnswering?.()
    document.title = 'not asked'
    scope.stopAnswering = globalThis.quorvel!.closing.onRequest(() => {
      document.title = 'asked'
      globalThis.quorvel!.closing.answer(given)
    })
  }, answer)

/** As for a page without the program's screens, whose own answers would come between. */
const bare = async (page: Page) => {
  await page.route('**/assets/*.js', route => route.fulfill({ contentType: 'text/javascript', body: '' }))
  await program.reload(page)
}

test('windows open beside their neighbour, are listed, arranged, hidden and scrolled together', async () => {
  await start()
  const word = await program.window()
  await word.evaluate(id => globalThis.quorvel!.windows.open(id), SHEET_ID)
  const sheet = await program.window('sheet')
  const [first, second] = [await boundsOf(word), await boundsOf(sheet)]
  // The new window has the size of its neighbour and stands 30 pixels further right and down: one
  // at 100, 50 would give 130, 80.
  expect(second).toEqual({ ...first, x: first.x + 30, y: first.y + 30 })

  // Without a document the first window of the app comes to the front; with one there is always a new window.
  await word.evaluate(() => globalThis.quorvel!.openApp('sheet'))
  expect(shown()).toHaveLength(2)
  const list = () => word.evaluate(() => globalThis.quorvel!.windows.list())
  expect((await list()).map(({ focused }) => focused)).toEqual([true, false])

  await word.evaluate(() => globalThis.quorvel!.windows.arrange('vertical'))
  // The window manager moves windows in its own time, so the position is polled. The width is read
  // only after that, when the new place has been taken.
  await until(async () => (await boundsOf(sheet)).x > 790, 'the right half')
  expect((await boundsOf(sheet)).width).toBeGreaterThan(780)

  // Deliberately not awaited: the promise resolves with the first scroll position that reaches the
  // sheet, and nothing has scrolled yet. Waiting here would hang the test. It is awaited below,
  // after the other window has reported its position.
  const state = sheet.evaluate(
    () =>
      new Promise(resolve => {
        globalThis.quorvel!.windows.onScroll(resolve)
      }),
  )
  const [, other] = await list()
  await word.evaluate(id => globalThis.quorvel!.windows.sideBySide(id), other!.id)
  expect(await word.evaluate(() => globalThis.quorvel!.windows.state())).toEqual({
    sideBySide: true,
    sync: true,
  })
  // A position beyond the end goes in as 1.7 and has to arrive in the other window as 1.
  await word.evaluate(() => globalThis.quorvel!.windows.scrolled(1.7))
  expect(await state).toBe(1)
  await word.evaluate(() => globalThis.quorvel!.windows.setSync(false))
  await word.evaluate(() => globalThis.quorvel!.windows.reset())

  // The result tells whether the window was hidden. The sheet may go, as the other window is still
  // visible; the last visible one is refused, which leaves one window on the screen to bring the
  // hidden one back from.
  expect(await sheet.evaluate(() => globalThis.quorvel!.windows.hide())).toBe(true)
  expect(await word.evaluate(() => globalThis.quorvel!.windows.hide())).toBe(false)
  expect(shown()).toHaveLength(1)
  const [hidden] = await word.evaluate(() => globalThis.quorvel!.windows.hidden())
  await word.evaluate(id => globalThis.quorvel!.windows.unhide(id), hidden!.id)
  expect(shown()).toHaveLength(2)
  await word.evaluate(id => globalThis.quorvel!.windows.focus(id), other!.id)

  // The screen is 1000 pixels high, so that exact height stands for full screen and anything less
  // for an ordinary window. The mode is entered twice, because there are two ways out to try: the
  // key, and the button on the page.
  await word.evaluate(() => globalThis.quorvel!.windows.fullscreen(true))
  await until(async () => (await boundsOf(word)).height === 1000, 'full screen')
  await word.keyboard.press('F11')
  await until(async () => (await boundsOf(word)).height < 1000, 'the window again')

  await word.keyboard.press('F11')
  await word.locator('.fullscreen-bar button').click()
  await until(async () => (await boundsOf(word)).height < 1000, 'the window after the way out on the page')
  await word.locator('.fullscreen-bar').waitFor({ state: 'detached' })
})

test('a dialog comes to the front with the window that waits for it', async () => {
  await start()
  const word = await program.window()
  await word.evaluate(() => globalThis.quorvel!.openApp('sheet'))
  await until(() => shown().length === 2, 'the second window')
  // Each line of `wmctrl -l` begins with the window's id. Two ordinary windows of the program take
  // the parts here: the first one listed plays the dialog, the second, which was opened last and
  // is in front, its parent.
  const [dialog, parent] = shown().map(line => line.split(' ')[0]!)
  // The ids are compared as numbers because the two tools pad them differently: 0x01e00003 and
  // 0x1e00003 are unequal as text, but both give 31457283.
  const isActive = (id: string) =>
    Number(tool('xprop', '-root', '_NET_ACTIVE_WINDOW').split(' ').at(-1)) === Number(id)
  await until(() => isActive(parent!), 'the second window in front')
  // `keepInFront` is called in the process of the test, not in that of the program, so this
  // process needs the program's display in its environment. The call is not awaited, as its work
  // goes on until the promise tied to the program's exit resolves.
  vi.stubEnv('DISPLAY', program.display)
  const untilStopped = new Promise<void>(resolve => program.process.once('exit', () => resolve()))
  x11.keepInFront(async () => dialog!, parent!, untilStopped)
  await until(() => isActive(dialog!), 'the dialog')
  vi.unstubAllEnvs()
})

test('another language loads all windows anew, and leaves in front the one in which it was chosen', async () => {
  await start()
  const word = await program.window()
  await word.evaluate(() => globalThis.quorvel!.openApp('sheet'))
  const sheet = await program.window('sheet')
  const questions: string[] = []
  // With a listener for dialogs, Playwright no longer dismisses them by itself. A question asked
  // on leaving would therefore be recorded here, and would also keep its page from loading.
  for (const page of [word, sheet]) page.on('dialog', () => questions.push(page.url()))
  // The waiting begins before the language changes, or a quick reload could be missed. In the next
  // line `void` keeps `evaluate` from waiting for a result whose page is about to go.
  const loaded = Promise.all([word, sheet].map(page => page.waitForEvent('load')))
  await sheet.evaluate(() => void globalThis.quorvel!.setLanguage('en', true))
  await loaded
  expect(questions).toEqual([]) // with each, the browser brings the window to the front
})

test('a page is asked before its window closes', async () => {
  await start()
  const page = await program.window()
  await bare(page)
  await answerClose(page, 'cancel')
  // `:ACTIVE:` is the word by which wmctrl means the window in front, so this is a close request
  // from the window manager, as from a click on the window's own button.
  tool('wmctrl', '-c', ':ACTIVE:')
  await page.waitForFunction(() => document.title === 'asked')
  expect(shown()).toHaveLength(1)

  // A page that asks to stay leaves the choice to the user.
  await page.evaluate(() => addEventListener('beforeunload', event => event.preventDefault()))
  await answerClose(page, 'close')
  tool('xdotool', 'key', 'alt+F4')
  await until(() => program.log().length === 1, 'the question')
  expect(program.log()[0]).toMatchObject({ kind: 'message', title: 'تعديلات غير محفوظة', answer: null })
  expect(shown()).toHaveLength(1)

  // It may show something else by now.
  await answerClose(page, 'cancel')
  tool('wmctrl', '-c', ':ACTIVE:')
  await page.waitForFunction(() => document.title === 'asked')
  expect(program.log()).toHaveLength(1)

  await answerClose(page, 'close')
  // The answer has to be ready before the message appears. Button 0 lets the window go, and since
  // it is the last one, the program ends with it. The exit is listened for before the close is
  // sent, so that it cannot be missed.
  program.answer({ kind: 'message', answer: 0 })
  const ended = new Promise(resolve => program.process.once('exit', resolve))
  tool('wmctrl', '-c', ':ACTIVE:')
  expect(await ended).toBe(0)
})

test('closing the last window while its page loads ends the program, and is no crash', async () => {
  await start()
  const page = await program.window()
  let isHeld = false
  // The handler never fulfils the request, so the new page stays in the middle of loading with its
  // scripts outstanding. `isHeld` shows that the reload has got that far.
  await page.route('**/assets/*.js', () => (isHeld = true))
  await page.evaluate(() => location.reload())
  await until(() => isHeld, 'the new page')
  tool('wmctrl', '-c', ':ACTIVE:')
  // Either outcome ends the wait. If the close were taken for a crash, the test would fail at once
  // on the exit code instead of running into the time limit.
  await until(() => program.process.exitCode !== null || program.output.includes('browser-gone'), 'the end')
  expect(program.process.exitCode).toBe(0)
})

test('a close that comes while one page gives way to the next does not deafen the window', async () => {
  await start()
  const page = await program.window()
  const leaving = new Promise(resolve => {
    page.on('console', message => message.text() === 'leaving' && resolve(true))
    page.once('load', resolve) // the last words of a page may be lost
  })
  await page.evaluate(() => {
    addEventListener('pagehide', () => {
      console.log('leaving')
      // A busy loop, because a timer would not hold the page back: for 700 ms the old page cannot
      // give way, which leaves time for a close to arrive between the two pages.
      for (const end = Date.now() + 700; Date.now() < end; );
    })
    location.reload()
  })
  await leaving
  const env = { ...process.env, DISPLAY: program.display }
  // `until` calls this again and again, and each call sends another close. A single one may be
  // lost in the change of pages; what counts is that the window still listens to a later one.
  const close = async () => {
    await run('wmctrl', ['-c', 'Quorvel'], { env }).catch(() => undefined) // the window may be gone already
    return program.process.exitCode !== null
  }
  await until(close, 'the end')
  expect(program.process.exitCode).toBe(0)
})

test('quitting asks every page, and one that stays stops it', async () => {
  await start()
  const word = await program.window()
  await word.evaluate(() => globalThis.quorvel!.openApp('sheet'))
  const sheet = await program.window('sheet')
  await bare(word)
  // Only this page is emptied and refuses; the sheet keeps its own scripts. The refusal has to
  // save both windows, so the sheet must not have closed before the other page's answer was known.
  await answerClose(word, 'cancel')
  program.process.kill('SIGTERM')
  await word.waitForFunction(() => document.title === 'asked')
  expect(shown()).toHaveLength(2)
  expect(sheet.isClosed()).toBe(false)
})

test('a page that died comes back on its document, the fourth time within a minute it does not', async () => {
  await start()
  await (await program.window()).evaluate(() => sessionStorage.setItem('test', 'kept'))
  // Each round first checks that the value stored before the first crash is still there, which
  // shows that the page came back with its session, and then crashes it again.
  const crash = async () => {
    await program.connect() // for Playwright a page that crashed once stays so
    const page = await program.window()
    expect(await page.evaluate(() => sessionStorage.getItem('test'))).toBe('kept')
    const session = await page.context().newCDPSession(page)
    // A page that crashes may never reply, so the call is not awaited and its failure is
    // swallowed. Nothing is awaited between this and the next line, so the crash event cannot slip
    // past.
    session.send('Page.crash').catch(() => undefined)
    await page.waitForEvent('crash')
  }
  const log = () => join(program.data, 'crash.log')
  // Counts one line for each crash. Without `trim` the newline at the end would add one, and a
  // file that does not exist yet has to count as 0, since splitting an empty text still gives one
  // piece.
  const crashes = () => (existsSync(log()) ? readFileSync(log(), 'utf8').trim().split('\n').length : 0)
  for (let i = 1; i <= 3; i++) {
    await crash()
    // The next crash waits until this one has been counted, so that the fourth really meets three
    // earlier ones.
    await until(() => crashes() === i, 'the log')
  }
  await crash()
  await until(() => program.log().length === 1, 'the message')
  expect(program.log()[0]).toMatchObject({ title: 'تعذّر تشغيل Quorvel' })
})

test('the whole browser comes back with every window on its document', async () => {
  await start()
  const word = await program.window()
  await word.evaluate(id => globalThis.quorvel!.windows.open(id), SHEET_ID)
  await (await program.window('sheet')).evaluate(() => sessionStorage.setItem('test', 'kept'))
  // With `-p` the third column is the process id. Splitting the whole output at white space puts
  // that of the first window at index 2: id, desktop, process. Killing that process takes both
  // pages with it.
  const browser = tool('wmctrl', '-lp').split(/\s+/)[2]!
  const gone = new Promise(resolve => program.browser.once('disconnected', resolve))
  process.kill(Number(browser), 'SIGKILL')
  await gone
  // Connecting fails while the new browser is still starting, which counts as "not yet" instead of
  // ending the test. Both pages must be back before one is looked up.
  await until(
    () =>
      program.connect().then(
        () => program.pages().length === 2,
        () => false,
      ),
    'the browser',
  )
  const sheet = await program.window('sheet')
  expect(sheet.url()).toContain(`doc=${SHEET_ID}`)
  expect(await sheet.evaluate(() => sessionStorage.getItem('test'))).toBe('kept')
})

test('nothing leaves the page, and links open outside', async () => {
  await start()
  const page = await program.window()
  const address = page.url()
  await page.evaluate(() => {
    const link = document.createElement('a')
    link.href = 'https://a.example/link'
    document.body.append(link)
    link.click()
    link.target = '_blank'
    link.click()
    window.open('https://a.example/open')
    // This one leaves no entry: six attempts are made here and in the next step, but only the five
    // https addresses are expected in the log.
    window.open('ftp://a.example/')
    const form = document.createElement('form')
    form.action = 'https://a.example/form'
    document.body.append(form)
    form.submit()
  })
  // A step of its own, because a navigation begun in the same task could take the place of the
  // form's, which is still pending.
  await page.evaluate(() => {
    location.href = 'https://a.example/location'
  })
  await until(() => program.log().length >= 5, 'the addresses')
  expect(program.log().map(entry => entry.address)).toEqual(
    ['link', 'link', 'open', 'form?', 'location'].map(path => `https://a.example/${path}`),
  )
  for (const keys of [
    'Control+n',
    'Control+t',
    'Control+h',
    'F1',
    'F12',
    'F5',
    'Control+Shift+i',
    'Control+p',
  ])
    await page.keyboard.press(keys)
  // Keys from Playwright go straight to the page; those from xdotool come through the display, as
  // from a real keyboard, and so reach the browser's own shortcuts too.
  tool('xdotool', 'key', 'ctrl+n', 'ctrl+t', 'F1', 'ctrl+h', 'ctrl+w')
  // Nothing is supposed to happen, so there is no event to wait for; the pause gives an unwanted
  // window or page time to appear.
  await page.waitForTimeout(500)
  expect([shown().length, program.pages().length, page.url()]).toEqual([1, 1, address])
})

test('on a French keyboard, too, text keeps its keys and the browser gets none', async () => {
  await start()
  const page = await program.window()
  // On this layout A and Q as well as Z and W have changed places. A shortcut recognised by the
  // position of its key would take Ctrl+Z for Ctrl+W, and undo would be treated as closing.
  tool('setxkbmap', 'fr')
  const field = await page.evaluateHandle(() => {
    const made = document.body.appendChild(document.createElement('input'))
    made.focus()
    return made
  })
  const marked = () => field.evaluate(input => input.value.slice(input.selectionStart!, input.selectionEnd!))
  tool('xdotool', 'type', 'abc')
  await until(async () => (await field.evaluate(input => input.value)) === 'abc', 'the text')
  tool('xdotool', 'key', 'ctrl+a')
  await until(async () => (await marked()) === 'abc', 'the text to be marked')
  tool('xdotool', 'key', 'BackSpace', 'ctrl+z')
  await until(async () => (await field.evaluate(input => input.value)) === 'abc', 'the text to come back')
  tool('xdotool', 'key', 'ctrl+w')
  await page.waitForTimeout(500)
  expect([shown().length, program.pages().length]).toEqual([1, 1])
})

test('the slide show has a window of its own on the whole screen', async () => {
  await start({ args: ['--app=point'] })
  const presenter = await program.window('point')
  // The wait for the new page starts together with the call that opens it, so the event cannot
  // come too early.
  const [audience] = await Promise.all([
    presenter.context().waitForEvent('page'),
    presenter.evaluate(() => {
      const opened = window.open('about:blank', 'slidmere-audience', 'display=0')!
      opened.document.title = 'Slidmere'
    }),
  ])
  await until(async () => (await boundsOf(audience)).height === 1000, 'full screen')
  // The audience's window must not keep the program alive once the presenter's is closed.
  await presenter.close()
  await until(() => program.process.exitCode === 0, 'the program to end with its last window')
})

test('files of a command line open each in a window of its own', async () => {
  await start()
  const paths = ['أ.csv', 'ب.CSV', 'ج.pdf', 'د.pptx'].map(name => join(program.folder, name))
  for (const path of paths) writeFileSync(path, 'a')
  const take = (page: Page) => page.evaluate(async () => (await globalThis.quorvel!.takeIncomingFile())?.name)

  // The second start hands over its arguments and ends with 0. The two tables need two sheet
  // windows, whatever the case of the ending. The single log entry below is for the missing file,
  // so `--nonsense` and `-` are passed over without a message.
  expect(await program.startAgain([...paths, join(program.folder, 'none.xlsx'), '--nonsense', '-'])).toBe(0)
  await program.window('sheet', 1)
  await program.window('pdf')
  await program.window('point')
  await until(() => program.log().length === 1, 'the message')
  expect(program.log()[0]).toMatchObject({
    kind: 'message',
    title: 'تعذّر فتح الملف',
    text: 'none.xlsx\nالملف غير موجود. ربما نُقل أو حُذف.',
  })
  expect(await take(await program.window())).toBeUndefined()
})

test('a file that comes while another is being opened gets a window of its own', async () => {
  await start({ args: ['--app=sheet'] })
  const first = await program.window('sheet')
  const [damaged, sound] = ['تالف.xlsx', 'سليم.csv'].map(name => join(program.folder, name))
  writeFileSync(damaged, 'PK')
  writeFileSync(sound, 'a,b')

  await program.startAgain([damaged])
  // While its dialog is open the first window still counts as busy, so the next file goes to a
  // second one. Once the dialog is answered, the same damaged file comes to the first window
  // again.
  await first.getByRole('dialog').filter({ hasText: 'تالف' }).getByRole('button').waitFor() // not over until it is answered
  await program.startAgain([sound])
  const second = await program.window('sheet', 1)
  await second.locator('canvas').first().waitFor()

  await first.getByRole('dialog').getByRole('button').click()
  await program.startAgain([damaged])
  await first.getByRole('dialog').filter({ hasText: 'تالف' }).waitFor()
})

test('damaged records leave the program running', async () => {
  await start()
  await program.window()

  // The program is killed before the records are overwritten, so that it cannot write its own
  // state over them. Each gets JSON that breaks off in the middle of an object.
  await program.kill()
  const records = [
    'language.json',
    'recent-files.json',
    'chosen-files.json',
    'updates.json',
    'session.bin',
    'account.json',
    'page-storage.json',
  ]
  for (const name of records) writeFileSync(join(program.data, name), '[{"path": 1, ')
  await program.run()
  const page = await program.window()
  expect(await page.evaluate(() => globalThis.quorvel!.files.recent())).toEqual([])
  expect(await page.evaluate(() => globalThis.quorvel!.session.load())).toBeNull()
})

test('whoever has a window that hangs is asked, and may close it; one that prints does not hang', async () => {
  await start()
  const page = await program.window()
  await page.evaluate(() => globalThis.quorvel!.openApp('sheet'))
  const hanging = await program.window('sheet')
  program.answer({ kind: 'message', answer: 0 })
  await page.evaluate(() => {
    const layOut = () => {
      const end = Date.now() + 40_000
      while (Date.now() < end);
    }
    // Printing keeps this page busy for 40 seconds, within the time in which the other window is
    // found to hang. The timer lets `evaluate` return before the page stops responding.
    addEventListener('beforeprint', layOut, { once: true })
    setTimeout(() => void globalThis.quorvel!.print())
  })
  void hanging
    .evaluate(() => {
      // 200 seconds are longer than the 100 the test waits, so the window cannot recover by itself
      // first; it goes only through the answer prepared above.
      const end = Date.now() + 200_000
      while (Date.now() < end);
    })
    .catch(() => undefined) // it never answers
  await until(() => shown().length === 1, 'the window to close', 100_000)
  expect(page.isClosed()).toBe(false)
})
