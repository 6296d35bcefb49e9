// Opening a file: it leads back to the document that it became, or becomes a new one. The file itself never changes.

import type { NamedBytes, OpenedFile } from '../../../bridge'
import { isolate, tr, trWith } from '../i18n'
import type { Carried } from '../office'
import { damagedEntries, openArchive, withoutEntries } from '../office/archive'
import type { DocKind } from './apps'
import type { DocStore } from './docStore'
import type { DocumentSeed } from './documentSeed'
import { titleOfFile } from './fileLinks'
import { fileSign } from './fileSign'
import { GivenUp } from './warmWorker'

export interface FileOpening<Seed extends DocumentSeed> {
  store: DocStore
  kind: DocKind
  onOpen: (id: string, seed?: Seed) => void
  /** Shows a message and waits until it is closed. */
  notify: (title: string, message: string) => Promise<void>
  /** What the screen is told of every opening, also of a document that was there. */
  always?: Partial<Seed>
  /** Leaves the document that is open, once the file is known to be readable. False when the person stays in it. */
  mayOpen?: () => Promise<boolean>
  /** Null when the user was told why the file cannot be read. */
  read: () => Promise<ReadFile<Seed> | null>
}

export interface ReadFile<Seed> {
  seed: Seed
  /** Arabic names of what the file holds and the document does not. */
  leftOut: readonly string[]
  /** What to tell about it, once the document is open. */
  notes: readonly string[]
}

const CHANGED =
  'تغيّر الملف «{0}» منذ فتحته هنا آخر مرة، ففُتح من جديد. نسختك السابقة باقية في القائمة باسم «{1}».'

/** What to tell of a file that has opened without all that it holds. */
export const tellNotes = (
  notify: FileOpening<DocumentSeed>['notify'],
  notes: readonly string[],
): Promise<void> => notify('تم فتح الملف مع ملاحظة', notes.join('\n'))

const DAMAGED =
  'في الملف «{0}» تلف، فقد يكون بعض ما فيه ناقصًا أو غير صحيح. قارنه بنسخة سليمة منه قبل أن تعتمد عليه.'

const damageNotes = (name: string, damaged: readonly string[]): string[] =>
  damaged.length ? [trWith(DAMAGED, isolate(name))] : []

/** For a file that something is taken from: figures that are no longer those that were written look like any others. */
export async function tellDamage(
  notify: FileOpening<DocumentSeed>['notify'],
  { name, data }: NamedBytes,
): Promise<void> {
  const notes = damageNotes(name, await damagedEntries(data))
  if (notes.length) await tellNotes(notify, notes)
}

const DAMAGED_PARTS = 'أجزاء تالفة من الملف'

interface Damage {
  notes: string[]
  /** What a file that is written in its place no longer has. */
  leftOut: string[]
}

interface Opened {
  /** Arabic names: of what is not brought over, of what shows otherwise or not at all and goes back into the file. */
  warnings: string[]
  differing?: string[]
  unseen?: string[]
  carried?: Carried
}

/** With a part missing or no XML, it is no file to save into: others would refuse it. It is written anew. */
const withoutFile = <T extends Opened>(opened: T): T => ({
  ...opened,
  warnings: [...opened.warnings, ...(opened.differing ?? []), ...(opened.unseen ?? [])],
  differing: undefined,
  unseen: undefined,
  carried: undefined,
})

async function isSound({ original }: Carried, damaged: readonly string[]): Promise<boolean> {
  if (!original) return true
  const { faultOfXml } = await import('../office/xml')
  try {
    const file = openArchive(original)
    const texts = damaged.filter(name => /\.(xml|rels)$/i.test(name) && file.has(name))
    return texts.every(name => faultOfXml(file.text(name)!) === undefined)
  } catch {
    return false
  }
}

/**
 * Reads a file whose bytes may no longer be those that were written. A damaged part is read as it is; where that cannot
 * be done, the file is read without it, unless it is `needed`.
 */
export async function readDespiteDamage<T extends Opened>(
  { name, data }: OpenedFile,
  read: (data: Uint8Array) => Promise<T>,
  needed?: RegExp,
): Promise<[read: T, damage: Damage]> {
  const checked = damagedEntries(data)
  try {
    const whole = await read(data)
    const damaged = await checked
    const isKept = !damaged.length || !whole.carried || (await isSound(whole.carried, damaged))
    const leftOut = isKept ? [] : [DAMAGED_PARTS]
    return [isKept ? whole : withoutFile(whole), { notes: damageNotes(name, damaged), leftOut }]
  } catch (error) {
    const damaged = error instanceof GivenUp ? [] : await checked
    if (!damaged.length || damaged.some(part => needed?.test(part))) throw error
    console.warn('[open] without damaged parts:', damaged, error)
    const rest = await read(withoutEntries(data, damaged)).catch(() => Promise.reject(error))
    return [withoutFile(rest), { notes: damageNotes(name, damaged), leftOut: [DAMAGED_PARTS] }]
  }
}

/** The title with a number behind it, where the list has it already. */
function freeTitle(store: DocStore, title: string): string {
  const taken = new Set(store.list().map(doc => doc.title))
  let free = title
  for (let n = 2; taken.has(free); n++) free = `${title} (${n})`
  return free
}

export async function openFileOnce<Seed extends DocumentSeed>(
  file: OpenedFile,
  { store, kind, onOpen, notify, always, mayOpen = async () => true, read }: FileOpening<Seed>,
): Promise<void> {
  await store.catchUp()
  const { path, modified } = file
  const link = store.links()[path]
  const sign = link?.modified === modified ? link.sign : await fileSign(file.data)
  const isOther = link !== undefined && link.modified !== modified && (!sign || link.sign !== sign)
  await store.noteTime(path, modified, sign)
  const known = store.linkedDoc(path, modified, kind)
  const opened = known ? null : await read()
  if ((!known && !opened) || !(await mayOpen())) return
  if (known) return onOpen(known, { ...always, atStart: true, isThere: true } as Seed)
  const { seed, leftOut, notes } = opened!
  const earlier = link && store.get(link.id)
  const title = titleOfFile(file.name)
  const { id } = store.create(earlier ? freeTitle(store, title) : title, kind)
  onOpen(id, { ...always, ...seed, atStart: true, file: { path, modified, sign, leftOut } })
  if (earlier && isOther && (link.behind || link.written))
    await notify('تغيّر الملف', trWith(CHANGED, isolate(file.name), isolate(tr(earlier.title))))
  if (notes.length) await tellNotes(notify, notes)
}
