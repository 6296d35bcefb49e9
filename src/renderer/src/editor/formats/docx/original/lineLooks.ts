// How lines look, to find the one of the file that another is made like.
import type { NodeJson } from '../../../schema/json'
import { letteredSide, ownSide } from '../../../schema/sides'
import { type RunStyle, runStyle, textOf } from '../../cssTerms'
import type { Comparison } from './compare'

interface Look {
  settings: ReadonlyMap<string, string>
  side: ReturnType<typeof ownSide>
  /** What all its words have. */
  letters: RunStyle
}

export class LineLooks {
  private readonly known = new WeakMap<NodeJson, Look>()

  constructor(private readonly comparison: Comparison) {}

  isPlain(line: NodeJson): boolean {
    return !this.of(line).settings.size
  }

  /**
   * How much of the model a line that is made like it would have to take back; less than 1 where only its side is another.
   * What is `ignored` of its letters' look counts for nothing.
   */
  strange(model: NodeJson, line: NodeJson, ignored: readonly (keyof RunStyle)[] = []): number {
    const [was, is] = [this.of(model), this.of(line)]
    const names = new Set([...was.settings.keys(), ...is.settings.keys()])
    const settings = [...names].filter(name => was.settings.get(name) !== is.settings.get(name))
    const letters = entriesOf(was.letters).filter(
      ([name, value]) => !ignored.includes(name) && is.letters[name] !== value,
    )
    const isTurned = was.side && is.side && was.side !== is.side
    return settings.length + letters.length + (isTurned ? 0.5 : 0)
  }

  /** The same of a line that may have been typed over: in another script a style has another font and size. */
  strangeInPlace(was: NodeJson, is: NodeJson): number {
    const [before, after] = [was, is].map(node => letteredSide(null, textOf(node)))
    return this.strange(was, is, before && after && before !== after ? OF_SCRIPT : [])
  }

  private of(node: NodeJson): Look {
    let look = this.known.get(node)
    if (!look) {
      const settings = this.comparison.settingsOf(node)
      settings.delete('dir')
      look = { settings, side: ownSide(node.attrs?.dir, textOf(node)), letters: sharedLetters(node) }
      this.known.set(node, look)
    }
    return look
  }
}

const OF_SCRIPT: readonly (keyof RunStyle)[] = ['font', 'size']

const entriesOf = (look: RunStyle) =>
  Object.entries(look).filter(([, value]) => value !== undefined) as [keyof RunStyle, unknown][]

function sharedLetters({ content = [] }: NodeJson): RunStyle {
  const looks = content.filter(({ text }) => text?.trim()).map(({ marks }) => runStyle(marks))
  const [first = {}] = looks
  return Object.fromEntries(
    entriesOf(first).filter(([name, value]) => looks.every(look => look[name] === value)),
  )
}
