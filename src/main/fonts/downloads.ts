// Downloaded fonts: one folder for each family, and an index of them all.
import { mkdir, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { DownloadedFont } from '../../bridge'
import { fontFile, fontFolder } from '../../common/fontFiles'
import { JsonFile } from '../files'
import { Turns } from '../turns'
import { cleanVariants, pickFaces } from './faces'
import { faceUrls, fetchFont } from './webFonts'

/**
 * One to 80 letters, digits and spaces, the first no space: the name goes into a folder path and a
 * web address, so no dot, slash or ampersand may reach either.
 */
const FAMILY = /^[A-Za-z0-9][A-Za-z0-9 ]{0,79}$/
const MAX_FACE_BYTES = 30 * 1024 * 1024
const MAX_PREVIEW_BYTES = 512 * 1024

interface IndexEntry {
  faces: (DownloadedFont['faces'][number] & { file: string })[]
  added: string // ISO time
}
type FontIndex = Record<string, IndexEntry>

const isFamily = (family: unknown): family is string => typeof family === 'string' && FAMILY.test(family)

/**
 * Takes whatever the index file holds. A missing file arrives as undefined and gives an empty
 * index; entries with a bad name or without a list of faces are dropped one by one, the others
 * stay.
 */
function cleanIndex(value: any): FontIndex {
  const index: FontIndex = {}
  for (const [family, entry] of Object.entries<any>(value ?? {})) {
    if (!isFamily(family) || !Array.isArray(entry?.faces)) continue
    const faces = entry.faces
      .filter((face: any) => Number.isInteger(face?.weight))
      .map((face: any) => ({
        weight: face.weight,
        style: face.style === 'italic' ? 'italic' : 'normal',
        file: String(face.file),
      }))
    index[family] = { faces, added: String(entry.added) }
  }
  return index
}

/** Runs one job for each name at a time: whoever asks meanwhile gets the same answer. */
function shared<T>(jobs: Map<string, Promise<T>>, name: string, start: () => Promise<T>): Promise<T> {
  // Nothing is awaited between this look and the `set` below, so two callers cannot both start a
  // job. Taking a job out of the map is left to `start`.
  const running = jobs.get(name)
  if (running) return running
  const job = start()
  jobs.set(name, job)
  return job
}

export class Downloads {
  private readonly index: JsonFile<FontIndex>
  private readonly running = new Map<string, Promise<boolean>>()
  private readonly previews = new Map<string, Promise<Buffer | null>>()
  private readonly turns = new Turns()

  constructor(
    readonly folder: string,
    private readonly onAdded: (family: string) => void,
  ) {
    this.index = new JsonFile(join(folder, 'index.json'), cleanIndex)
  }

  async all(): Promise<DownloadedFont[]> {
    return Object.entries(await this.index.read()).map(([family, { faces }]) => ({
      family,
      faces: faces.map(({ weight, style }) => ({ weight, style })),
    }))
  }

  /** Answers whether the family is there afterwards. */
  async download(family: unknown, variants: unknown): Promise<boolean> {
    if (!isFamily(family)) return false
    // The key is the family alone: whoever asks for other variants meanwhile gets the outcome of
    // the first call.
    return shared(this.running, family, async () => {
      try {
        return await this.fetch(family, cleanVariants(variants))
      } catch (error) {
        console.error('[fonts]', family, error instanceof Error ? error.message : error)
        return false
      } finally {
        this.running.delete(family)
      }
    })
  }

  /** A small font with the letters of the family's name; kept once it is here. */
  async preview(family: unknown, variants: unknown): Promise<Uint8Array | null> {
    if (!isFamily(family)) return null
    return shared(this.previews, family, async () => {
      try {
        // `orRegular` leaves at least one variant, so there is a first face: of '700' and '400i'
        // it is the upright 700.
        const [face] = pickFaces(orRegular(cleanVariants(variants)))
        const [file] = await faceUrls(family, [face!], family)
        return file ? await fetchFont(file.address, MAX_PREVIEW_BYTES) : null
      } catch {
        // Only a failure is forgotten. A font, or null for a family without a file, stays in the
        // map as the answer to later calls.
        this.previews.delete(family) // no network now, perhaps later
        return null
      }
    })
  }

  private async fetch(family: string, variants: readonly string[]): Promise<boolean> {
    const files = await faceUrls(family, pickFaces(orRegular(variants)))
    if (!files.length) return false
    const folder = join(this.folder, fontFolder(family))
    // Filled beside the real folder, so that a download that fails halfway leaves the earlier one
    // as it was. What a cut-off attempt left there goes first.
    const unfinished = `${folder}.part`
    await rm(unfinished, { recursive: true, force: true })
    await mkdir(unfinished, { recursive: true })
    const faces: IndexEntry['faces'] = []
    await Promise.all(
      files.map(async ({ weight, style, address }) => {
        const file = fontFile({ weight, style })
        await writeFile(join(unfinished, file), await fetchFont(address, MAX_FACE_BYTES))
        faces.push({ weight, style, file })
      }),
    )
    // A folder cannot be renamed onto one that still has files.
    await rm(folder, { recursive: true, force: true })
    await rename(unfinished, folder)
    // Two families may finish together. `JsonFile` puts only its writes in order, so the read
    // belongs in the same turn: else the later write would drop the other family's entry.
    await this.turns.take(async () => {
      const index = await this.index.read()
      await this.index.write({ ...index, [family]: { faces, added: new Date().toISOString() } })
    })
    // Comes after the index is written, so that whoever asks for the list on this news finds the
    // family in it.
    this.onAdded(family)
    return true
  }
}

const orRegular = (variants: readonly string[]) => (variants.length ? variants : ['400'])
