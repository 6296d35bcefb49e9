// Notes higher than a page, or than what pictures leave of it: cut between their lines, they go on wherever the following
// pages have room for notes.

export interface NoteLine {
  top: number // from the note's top
  offset: number // letters of the note before this line
}

/** By note id: its lines, and one more for where it ends. */
export type LongNotes = ReadonlyMap<string, readonly NoteLine[]>

/** What one page shows of a note: from a line up to, and without, another. */
export interface NotePart {
  from: NoteLine
  to: NoteLine
}

const ROUNDING = 0.01

export class NoteCutter {
  /** By page and note id. */
  readonly parts = new Map<number, Map<string, NotePart>>()
  private open: { id: string; lines: readonly NoteLine[]; next: number }[] = []

  constructor(private readonly notes: LongNotes = new Map()) {}

  /** Puts the first line of a long note on a page and answers its height; nothing for any other note. */
  begin(id: string, page: number): number | undefined {
    const lines = this.notes.get(id)
    if (!lines) return
    this.show(page, id, lines[0], lines[1])
    this.open.push({ id, lines, next: 1 })
    return lines[1].top
  }

  /** Puts as many lines of any other note on a page as fit, be it none. Answers their height. */
  cut(id: string, lines: readonly NoteLine[], page: number, room: number): number {
    const next = lines.findLastIndex(({ top }) => top <= room + ROUNDING)
    if (next > 0) this.show(page, id, lines[0], lines[next])
    this.open.push({ id, lines, next: Math.max(0, next) })
    return lines[Math.max(0, next)].top
  }

  /** The height of what has no page yet. */
  owed(): number {
    return this.open.reduce((sum, { lines, next }) => sum + lines[lines.length - 1].top - lines[next].top, 0)
  }

  /** Gives a page as many lines as fit. One that holds nothing else takes a line however high it is. */
  pour(page: number, room: number, isEmpty = false): { height: number; ids: string[] } {
    const poured = { height: 0, ids: [] as string[] }
    for (const note of this.open) {
      const { id, lines, next } = note
      const fitting = lines.findLastIndex(
        ({ top }) => poured.height + top - lines[next].top <= room + ROUNDING,
      )
      note.next = Math.max(fitting, isEmpty && !poured.height ? next + 1 : next)
      if (note.next > next) {
        if (!this.parts.get(page)?.has(id)) poured.ids.push(id)
        this.show(page, id, lines[next], lines[note.next])
        poured.height += lines[note.next].top - lines[next].top
      }
      if (note.next < lines.length - 1) break
    }
    this.open = this.open.filter(({ lines, next }) => next < lines.length - 1)
    return poured
  }

  /** Gives back what it was on a page, for when that is laid out once more. */
  remember(page: number): () => void {
    const open = this.open.map(note => ({ ...note }))
    const shown = this.parts.get(page)
    const parts = shown && new Map(shown)
    return () => {
      this.open = open.map(note => ({ ...note }))
      for (const later of [...this.parts.keys()]) if (later >= page) this.parts.delete(later)
      if (parts) this.parts.set(page, new Map(parts))
    }
  }

  private show(page: number, id: string, from: NoteLine, to: NoteLine): void {
    const parts = this.parts.get(page) ?? new Map<string, NotePart>()
    this.parts.set(page, parts.set(id, { from: parts.get(id)?.from ?? from, to }))
  }
}
