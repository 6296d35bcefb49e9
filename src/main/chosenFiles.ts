// Files that the user chose in a dialog on this computer. A document may name others; those are not read.
import { join } from 'node:path'
import { JsonFile } from './files'

const KEPT = 1000

const cleanPaths = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter(path => typeof path === 'string') : []

export class ChosenFiles {
  private readonly file: JsonFile<string[]>
  private paths: Promise<string[]> | null = null

  constructor(folder: string) {
    this.file = new JsonFile(join(folder, 'chosen-files.json'), cleanPaths)
  }

  async has(path: string): Promise<boolean> {
    return (await this.load()).includes(path)
  }

  async add(chosen: readonly string[]): Promise<void> {
    const paths = await this.load()
    const fresh = chosen.filter(path => !paths.includes(path))
    if (!fresh.length) return
    paths.unshift(...fresh)
    paths.length = Math.min(paths.length, KEPT)
    await this.file.write(paths)
  }

  private load() {
    this.paths ??= this.file.read()
    return this.paths
  }
}
