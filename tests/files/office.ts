// LibreOffice as a reader of what the program writes: another hand than the one that wrote it.

import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { run } from '../outside'

export interface Office {
  /** The file as text, as one XML document for "fodt" and, if it is a PDF, "fodg", or as a Word file of LibreOffice's own. */
  read: (name: string, data: Uint8Array, as: keyof typeof FILTERS) => Promise<string>
  /** Several files at once, by their names: starting takes longer than reading. */
  readAll: (files: Record<string, Uint8Array>, as: keyof typeof FILTERS) => Promise<Record<string, string>>
  /** As it saves them. */
  saveAll: (
    files: Record<string, Uint8Array>,
    as: keyof typeof FILTERS,
  ) => Promise<Record<string, Uint8Array>>
  close: () => void
}

const FILTERS = { txt: 'txt:Text (encoded):UTF8', fodt: 'fodt', fodg: 'fodg', docx: 'docx', pptx: 'pptx' }

export function openOffice(): Office {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-office-'))
  const output = join(folder, 'read')
  mkdirSync(output)
  const saveAll: Office['saveAll'] = async (files, as) => {
    const paths = Object.entries(files).map(([name, data]) => {
      const path = join(folder, name)
      writeFileSync(path, data)
      return path
    })
    const profile = `-env:UserInstallation=file://${folder}/profile`
    const source = as === 'fodg' ? ['--infilter=draw_pdf_import'] : []
    const target = ['--convert-to', FILTERS[as], '--outdir', output]
    await run('soffice', ['--headless', profile, ...source, ...target, ...paths])
    const bytesOf = (name: string) => readFileSync(join(output, name.replace(/[^.]*$/, as)))
    return Object.fromEntries(Object.keys(files).map(name => [name, bytesOf(name)]))
  }
  const readAll: Office['readAll'] = async (files, as) => {
    const saved = Object.entries(await saveAll(files, as))
    return Object.fromEntries(saved.map(([name, bytes]) => [name, new TextDecoder().decode(bytes)]))
  }
  return {
    read: async (name, data, as) => (await readAll({ [name]: data }, as))[name],
    readAll,
    saveAll,
    close: () => rmSync(folder, { recursive: true, force: true }),
  }
}
