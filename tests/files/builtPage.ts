// A page that runs a module of the tests as a build would ship it: its workers are one file each, not hundreds.
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { build, preview } from 'vite'
import { findBrowser } from '../../src/shell/places'

export interface BuiltPage {
  page: Page
  /** Calls an exported function of the module; what goes in and out is JSON. */
  call: <Result>(name: string, ...args: unknown[]) => Promise<Result>
  close: () => Promise<void>
}

export async function openBuiltPage(module: string): Promise<BuiltPage> {
  const executablePath = findBrowser()
  if (!executablePath) throw new Error('no browser is installed')
  const root = resolve(import.meta.dirname, '../..')
  const outDir = mkdtempSync(join(tmpdir(), 'quorvel-built-'))
  const options = { root, configFile: false, logLevel: 'error' } as const
  await build({
    ...options,
    worker: { format: 'es' },
    build: {
      outDir,
      emptyOutDir: true,
      copyPublicDir: false,
      target: 'chrome120',
      cssCodeSplit: false,
      rolldownOptions: {
        input: join(root, module),
        preserveEntrySignatures: 'strict',
        output: { entryFileNames: 'page.js' },
      },
    },
  })
  const sheets = readdirSync(outDir, { recursive: true }).filter(name => String(name).endsWith('.css'))
  const links = sheets.map(name => `<link rel="stylesheet" href="/${name}">`).join('')
  writeFileSync(
    join(outDir, 'index.html'),
    `<!doctype html><html lang="ar" dir="rtl"><head>${links}</head><body></body></html>`,
  )
  const server = await preview({ ...options, build: { outDir }, preview: { port: 0, host: '127.0.0.1' } })
  const address = server.httpServer.address()
  if (!address || typeof address === 'string') throw new Error('the page server has no port')
  const browser = await chromium.launch({
    executablePath,
    env: { ...process.env, FONTCONFIG_FILE: join(root, 'resources/fonts/fonts.conf') }, // measures as the program does
    args: ['--disable-background-networking', '--disable-component-update', '--disable-sync'],
  })
  const page = await browser.newPage({ viewport: { width: 1280, height: 900 } })
  page.on('pageerror', error => console.error('[page]', error))
  page.on('console', message => message.type() === 'warning' && console.warn('[page]', message.text()))
  await page.goto(`http://127.0.0.1:${address.port}/`)
  return {
    page,
    // As text: the test's own loader would rewrite an import inside a function.
    call: (name, ...args) =>
      page.evaluate(`import('/page.js').then(module => module.${name}(...${JSON.stringify(args)}))`),
    close: async () => {
      await browser.close()
      await server.close()
      rmSync(outDir, { recursive: true, force: true })
    },
  }
}
