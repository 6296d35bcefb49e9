// The end of a page or column inside a block, and what the line that is cut there needs.
import type { Decoration } from '@tiptap/pm/view'
import { areJoined } from '../../../lib/joinedLetters'
import type { Pass } from '../contributor'
import type { SplitInfo } from '../model/cut'
import { div } from './bands'
import { pageDecor } from './decor'
import type { Drawn } from './sheets'
import { widget } from './widget'

/** One page wide, and moved so that its left edge is the page's. */
export function pageWide({ box }: Pass, { offset, ground }: SplitInfo): HTMLElement {
  const root = div('page-widget pw-wide')
  root.dir = 'ltr' // no word in it gives the paragraph around it a direction
  if (ground) {
    root.classList.add('pw-grounded')
    root.style.setProperty('--ground-left', `${ground.left}px`)
    root.style.setProperty('--ground-width', `${ground.width}px`)
  }
  root.contentEditable = 'false'
  root.style.width = `${box.w}px`
  root.style.marginLeft = `${-offset}px`
  return root
}

/** Over the shading of the block, the decoration of both pages shows again in their margins. */
function coverGround(root: HTMLElement, { layout, box, numbered }: Pass, { ground }: SplitInfo): void {
  const header = root.querySelector<HTMLElement>(':scope > .pw-header')
  const footer = root.querySelector<HTMLElement>(':scope > .pw-footer')
  if (!ground || !header || !footer) return
  const page = Number(header.dataset.page)
  const bands: [HTMLElement, number, number][] = [
    [footer, page - 1, box.h - box.bottom],
    [header, page, 0],
  ]
  for (const [band, shown, above] of bands) {
    const cover = div('pw-ground')
    const decor = pageDecor(layout, numbered(shown).number)
    if (decor) {
      decor.style.translate = `${-ground.left}px ${-above}px`
      decor.style.width = `${box.w}px`
      cover.append(decor)
    }
    band.prepend(cover)
  }
}

export function inlineTurn(pass: Pass, split: SplitInfo, content: Drawn): HTMLElement {
  const holder = document.createElement('span')
  holder.className = 'pw-turn pw-inline-wrap'
  const root = pageWide(pass, split)
  content.into(root)
  coverGround(root, pass, split)
  holder.append(root)
  return holder
}

/** Takes the text back up to where its columns begin. */
export function columnTurn(back: number, split?: SplitInfo, isAround = false): HTMLElement {
  const turn = document.createElement(split && /block|drawn/.test(split.kind) ? 'div' : 'span')
  turn.className = 'pw-column-turn'
  turn.contentEditable = 'false'
  const margins = split?.kind === 'block' ? split.margins : { above: 0, below: 0 }
  if (isAround) {
    // Placed pictures would push down anything but a block like those around it, whose margins meet.
    turn.style.display = 'block'
    turn.style.marginTop = `${-back - Math.max(margins.above, margins.below)}px`
    return turn
  }
  turn.style.marginTop = `calc(${-back - margins.above}px - ${split?.justified ? 1 : 0}lh)`
  turn.style.marginBottom = `${-margins.below}px`
  return turn
}

const LATIN = /^\p{Script=Latin}{2}$/u

const JOINER = '\u200d'

/**
 * What a cut line needs beside the page's end: inside a word Arabic letters stay joined and a hyphenated word keeps its
 * hyphen; on paper a justified line needs another one after it to be as wide as the others.
 */
export function joints({ blockAt, layout }: Pass, pos: number, stretch: string): Decoration[] {
  const { node, start } = blockAt(pos)
  const within = pos - start - 1
  const letters = node.textBetween(within - 1, Math.min(within + 1, node.content.size))
  const joint = (text: string, side: number, classes = 'pw-joint', marks?: []) => {
    const draw = () => {
      const element = document.createElement('span')
      element.className = classes
      element.textContent = text
      return element
    }
    return widget(pos, classes + text + side, draw, { side, marks })
  }
  const parts: Decoration[] = []
  if (areJoined(letters.slice(0, 1), letters.slice(1))) parts.push(joint(JOINER, -2), joint(JOINER, -0.5))
  if (LATIN.test(letters) && layout.hyphenation?.mode === 'auto')
    parts.push(joint('-', -2, 'pw-joint pw-hyphen'))
  // Outside the marks of the text, like the page's end: the style sheet finds them side by side.
  if (stretch) parts.push(joint('', -1.5, `pw-joint ${stretch}`, []))
  return parts
}

export function blockTurn(
  pass: Pass,
  split: SplitInfo,
  content: Drawn,
  margins = { above: 0, below: 0 },
): HTMLElement {
  const holder = div('pw-turn pw-block-wrap')
  holder.style.marginTop = `${-margins.above}px`
  holder.style.marginBottom = `${-margins.below}px`
  const root = pageWide(pass, split)
  content.into(root)
  coverGround(root, pass, split)
  holder.append(root)
  return holder
}
