import { resolve } from 'node:path'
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

// The page of every window. The host is built by scripts/build.mjs.
export default defineConfig({
  root: resolve(import.meta.dirname, 'src/renderer'),
  plugins: [react(), typeFirst],
  build: {
    outDir: resolve(import.meta.dirname, 'build/page'),
    emptyOutDir: true,
    target: 'chrome120',
    chunkSizeWarningLimit: 4000,
  },
  worker: { format: 'es' },
})
