// What stands between blocks so that the next one comes to stand in its column, or lower or higher than by itself.
import type { Decoration } from '@tiptap/pm/view'
import type { Pass } from '../contributor'
import type { PageBox } from '../model'
import type { ColumnStart, Gap, Narrowing } from '../model/pageFlow'
import { div, widgetRoot } from './bands'
import type { Drawn } from './sheets'
import { withHead } from './tables'
import { columnTurn, joints } from './turns'
import { widget } from './widget'

export const shared = ({ left, right, top, bottom, w }: PageBox) => [left, right, top, bottom, w].join()

/** As wide as the page; it takes up the margins of what stands above and below it. */
export function between(
  { box }: Pass,
  pos: number,
  name: string,
  above: number,
  below: number,
  content: Drawn,
  side = -1,
): Decoration {
  const key = [name, shared(box), above, below, content.key].join('|')
  const draw = () => {
    const root = widgetRoot(above, below, box)
    content.into(root)
    return root
  }
  return widget(pos, key, draw, { side })
}

/** `left` is how far to the side the rows of a table go on. */
export function columnStart(pass: Pass, start: ColumnStart, left: number): Decoration[] {
  const { pos, back, prevMargin, nextMargin, split, isAround } = start
  if (!split) {
    const draw = () => {
      const root = widgetRoot(prevMargin + back + 1, nextMargin, pass.box)
      root.classList.add('pw-jump')
      return root
    }
    return [widget(pos, ['jump', shared(pass.box), back, prevMargin, nextMargin].join('|'), draw)]
  }
  const rows = split.kind === 'block' ? split.rows : undefined
  const lead = rows && left
  const draw = () => withHead(columnTurn(back, split, isAround), rows, lead)
  const key = `column|${back}|${lead}|${isAround}|${JSON.stringify(split)}`
  const own = split.kind === 'text' ? joints(pass, pos, split.justified ? 'pw-fullwidth' : '') : []
  return [...own, widget(pos, key, draw, { marks: [] })]
}

export function gap(pass: Pass, { pos, height, prevMargin, nextMargin }: Gap): Decoration {
  if (height < 0) {
    const draw = () => {
      const rise = div('pw-rise') // without height, so that the margins around it meet
      rise.style.marginTop = `${height}px`
      return rise
    }
    return widget(pos, `rise|${height}`, draw)
  }
  const room: Drawn = { key: String(height), into: root => root.append(div('pw-fill pw-open', height)) }
  return between(pass, pos, 'room', prevMargin, nextMargin, room, -1.2) // on the page that may end there
}

export function narrowing({ pos, side, width, height }: Narrowing): Decoration {
  const draw = () => {
    const beside = document.createElement('span')
    beside.className = 'pw-narrowing'
    beside.contentEditable = 'false'
    beside.style.float = side
    beside.style.width = `${width}px`
    beside.style.height = `${height}px`
    return beside
  }
  return widget(pos, `narrow|${side}|${width}|${height}`, draw, { side: -0.8, marks: [] })
}
