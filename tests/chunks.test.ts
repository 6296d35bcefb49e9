// How the page is cut into files: a window loads no code of the other apps.
import { resolve } from 'node:path'
import { build, type Rolldown } from 'vite'
import { beforeAll, expect, test } from 'vitest'
import { APP_KINDS, type AppKind } from '../src/common/apps'

type Chunk = Rolldown.OutputChunk

/**
 * A module that matches none of these patterns counts as shared and may be loaded by every window.
 * A new folder that belongs to one app has to be added here, or the test takes it for shared code.
 */
const FOLDERS: Record<AppKind, RegExp> = {
  word: /renderer\/src\/(editor|screens\/word)\//,
  sheet: /renderer\/src\/(sheet|screens\/sheet)\//,
  point: /renderer\/src\/(point|screens\/point)\//,
  pdf: /renderer\/src\/(pdf|screens\/pdf)\/|node_modules\/pdfjs-dist\//,
}

let chunks: Map<string, Chunk>
let entry: Chunk

beforeAll(async () => {
  const { output } = (await build({
    configFile: resolve('vite.config.ts'),
    logLevel: 'error',
    build: { write: false, minify: false },
  })) as Rolldown.RolldownOutput
  // Assets are dropped, as only chunks list their modules and imports. The file name is the key
  // because imports name other chunks that way.
  chunks = new Map(output.filter(file => file.type === 'chunk').map(chunk => [chunk.fileName, chunk]))
  entry = [...chunks.values()].find(chunk => chunk.isEntry)!
})

const appOf = (module: string) => APP_KINDS.find(app => FOLDERS[app].test(module))

/** What a window of the app loads, at once or later. Only the entry chooses between the apps. */
function modulesOf(app: AppKind): string[] {
  // A chunk without a facade module, or with a shared one, counts as belonging to the app asked
  // about.
  const isForApp = (name: string) => (appOf(chunks.get(name)!.facadeModuleId ?? '') ?? app) === app
  const loaded = new Set([entry])
  // A Set being walked also visits what is added on the way, so this reaches indirect imports too,
  // and chunks that import each other do not loop forever.
  for (const chunk of loaded) {
    const later = chunk === entry ? chunk.dynamicImports.filter(isForApp) : chunk.dynamicImports
    for (const name of [...chunk.imports, ...later]) loaded.add(chunks.get(name)!)
  }
  return [...loaded].flatMap(chunk => chunk.moduleIds)
}

test.each(APP_KINDS)('a window of %s loads its own code and none of another app', app => {
  const modules = modulesOf(app)
  expect(modules.some(module => module.includes(`/screens/${app}/`))).toBe(true)
  // Comparing the list itself with an empty one makes a failure print the foreign modules.
  expect(modules.filter(module => (appOf(module) ?? app) !== app)).toEqual([])
})
