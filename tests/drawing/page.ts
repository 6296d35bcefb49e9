// A page in a real browser that runs the program's own modules straight from their sources.
import { rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { createServer } from 'vite'
import { findBrowser } from '../../src/shell/places'

export interface SourcePage {
  page: Page
  /** Calls an exported function of a module inside the page; what goes in and out is JSON. */
  call: <Result>(module: string, name: string, ...args: unknown[]) => Promise<Result>
  close: () => Promise<void>
}

/** The page with a module that is to be called in it; packages are bundled once, before the page asks for them. */
export async function openSourcePage(module: string, port = 0): Promise<SourcePage> {
  const executablePath = findBrowser()
  if (!executablePath) throw new Error('no browser is installed')
  const root = resolve(import.meta.dirname, '../..')
  const cacheDir = join(tmpdir(), `quorvel-vite-${process.pid}-${Date.now()}`)
  const server = await createServer({
    root,
    configFile: false,
    appType: 'custom',
    logLevel: 'error',
    cacheDir,
    optimizeDeps: { entries: [module] },
    server: { port, host: '127.0.0.1', hmr: false, watch: null },
    plugins: [
      {
        name: 'blank-page',
        configureServer: ({ middlewares }) => {
          middlewares.use('/blank.html', (_request, response) => {
            response.setHeader('content-type', 'text/html')
            response.end('<!doctype html><html lang="ar" dir="rtl"><body></body></html>')
          })
        },
      },
    ],
  })
  await server.listen()
  const address = server.httpServer?.address()
  if (!address || typeof address === 'string') throw new Error('the page server has no port')
  const browser = await chromium.launch({
    executablePath,
    env: { ...process.env, FONTCONFIG_FILE: join(root, 'resources/fonts/fonts.conf') }, // measures as the program does
    args: ['--disable-background-networking', '--disable-component-update', '--disable-sync'],
  })
  const context = await browser.newContext({ viewport: { width: 1280, height: 900 } })
  const page = await context.newPage()
  page.on('pageerror', error => console.error('[page]', error))
  page.on('console', message => message.type() === 'warning' && console.warn('[page]', message.text()))
  await page.goto(`http://127.0.0.1:${address.port}/blank.html`)
  return {
    page,
    // As text: the test's own loader would rewrite an import inside a function.
    call: (module, name, ...args) =>
      page.evaluate(`import('/${module}').then(module => module.${name}(...${JSON.stringify(args)}))`),
    close: async () => {
      await browser.close()
      await server.close()
      rmSync(cacheDir, { recursive: true, force: true })
    },
  }
}
