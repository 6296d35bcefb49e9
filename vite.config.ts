import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { basename, join, relative, resolve, sep } from 'node:path'
import react from '@vitejs/plugin-react'
import { defineConfig, type HtmlTagDescriptor, type Plugin } from 'vite'

/** The interface's type is asked for with the page, not when the first word is drawn. */
const typeFirst: Plugin = {
  name: 'type-first',
  transformIndexHtml(_html, { bundle }): HtmlTagDescriptor[] {
    const faces = Object.keys(bundle ?? {}).filter(name =>
      /sans-arabic-(arabic|latin)-\d+.*\.woff2$/.test(name),
    )
    return faces.map(name => ({
      tag: 'link',
      attrs: { rel: 'preload', as: 'font', type: 'font/woff2', crossorigin: true, href: `/${name}` },
    }))
  },
}

const SHEET = / *<link rel="stylesheet"[^>]*>\n/g

/** The entry's style sheet, which every other one builds on, goes ahead of those of the parts that it shares. */
const baseFirst: Plugin = {
  name: 'base-first',
  transformIndexHtml: {
    order: 'post',
    handler(html) {
      const sheets = html.match(SHEET) ?? []
      const base = sheets.filter(sheet => sheet.includes('/assets/index-'))
      const others = sheets.filter(sheet => !base.includes(sheet))
      return html.replace(SHEET, '').replace('  </head>', () => `${[...base, ...others].join('')}  </head>`)
    },
  },
}

const PDF_DATA = ['cmaps', 'standard_fonts', 'wasm', 'iccs']
const pdfPackage = resolve(import.meta.dirname, 'node_modules/pdfjs-dist')

/** What the PDF renderer reads while it draws stands beside the page, in pdf-data/. */
const pdfData: Plugin = {
  name: 'pdf-data',
  generateBundle() {
    for (const folder of PDF_DATA)
      for (const name of readdirSync(join(pdfPackage, folder)))
        this.emitFile({
          type: 'asset',
          fileName: `pdf-data/${folder}/${name}`,
          source: readFileSync(join(pdfPackage, folder, name)),
        })
  },
  configureServer({ middlewares }) {
    middlewares.use('/pdf-data', (request, response, next) => {
      const path = resolve(pdfPackage, `.${decodeURI(request.url ?? '').split('?')[0]}`)
      if (!PDF_DATA.includes(relative(pdfPackage, path).split(sep)[0]!) || !existsSync(path)) return next()
      if (path.endsWith('.wasm')) response.setHeader('content-type', 'application/wasm')
      response.end(readFileSync(path))
    })
  },
}

const RECOGNITION_FILES = new Map(
  [
    'tesseract.js/dist/worker.min.js',
    'tesseract.js-core/tesseract-core-simd-lstm.wasm.js',
    'tesseract.js-core/LICENSE',
    '@tesseract.js-data/ara/4.0.0_best_int/ara.traineddata.gz',
    '@tesseract.js-data/eng/4.0.0_best_int/eng.traineddata.gz',
  ].map(path => [basename(path), resolve(import.meta.dirname, 'node_modules', path)]),
)

/** The engine that reads text in pictures, and its two languages, stand beside the page, in tesseract/. */
const recognitionData: Plugin = {
  name: 'recognition-data',
  generateBundle() {
    for (const [name, path] of RECOGNITION_FILES)
      this.emitFile({ type: 'asset', fileName: `tesseract/${name}`, source: readFileSync(path) })
  },
  configureServer({ middlewares }) {
    middlewares.use('/tesseract', (request, response, next) => {
      const path = RECOGNITION_FILES.get(basename(request.url ?? ''))
      if (!path) return next()
      if (path.endsWith('.js')) response.setHeader('content-type', 'text/javascript')
      response.end(readFileSync(path))
    })
  },
}

// The page of every window. The host is built by scripts/build.mjs.
export default defineConfig({
  root: resolve(import.meta.dirname, 'src/renderer'),
  plugins: [react(), typeFirst, baseFirst, pdfData, recognitionData],
  build: {
    outDir: resolve(import.meta.dirname, 'build/page'),
    emptyOutDir: true,
    target: 'chrome120',
    chunkSizeWarningLimit: 4000,
  },
  // A worker's own file holds some packages that a window loads only when it needs them.
  worker: { format: 'es', rolldownOptions: { checks: { ineffectiveDynamicImport: false } } },
})
