// Choosing pages among their thumbnails, and where a dragged run of them goes.

export interface PickKeys {
  shift: boolean
  ctrl: boolean
}

export interface Choice {
  pages: number[]
  anchor: number // the page that the next run starts from
}

const inOrder = (pages: Iterable<number>) => [...pages].sort((a, b) => a - b)

export function pickPage(selected: readonly number[], anchor: number, page: number, keys: PickKeys): Choice {
  if (keys.shift) {
    const [from, to] = [Math.min(anchor, page), Math.max(anchor, page)]
    return { pages: Array.from({ length: to - from + 1 }, (_none, i) => from + i), anchor }
  }
  if (!keys.ctrl) return { pages: [page], anchor: page }
  const others = selected.filter(other => other !== page)
  const pages = others.length < selected.length ? others : [...selected, page]
  return { pages: pages.length ? inOrder(pages) : [page], anchor: page }
}

export interface DropMark {
  index: number
  after: boolean
}

/** The place among the pages that stay. */
export function dropPlace(moving: readonly number[], { index, after }: DropMark): number {
  const place = index + (after ? 1 : 0)
  return place - moving.filter(page => page < place).length
}

/** The selection after the number of pages has changed; the same list when nothing had to go. */
export function trimSelection(selected: readonly number[], count: number): readonly number[] {
  const left = selected.filter(page => page < count)
  if (!count || left.length === selected.length) return selected
  return left.length ? left : [count - 1]
}
