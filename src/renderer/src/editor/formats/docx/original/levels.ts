// Items on a level that no item of the file's list stands on.
import { attribute, childrenNamed, elementsIn, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { shownStyle } from '../../numbers'
import type { FileWithSources } from '../read'
import { child, numberOf, valueIn } from '../read/elements'
import { ListCounter, type NumberingLevels, readNumbering } from '../read/numbering'
import type { Numbering } from '../write/numbering'

interface Numbers {
  numPr: string
  /** Of their look, which a list of this program leaves to the paragraph. */
  looks: readonly XmlElement[]
}

export class DeeperLevels {
  private levels: NumberingLevels | undefined
  private readonly own = new Map<NodeJson, number>()

  constructor(
    private readonly file: FileWithSources,
    private readonly numbering: Numbering,
  ) {}

  /**
   * The number properties of an item that stands so many levels below one of the file; `lists` are those around it. Null
   * where the file's list can't have them.
   */
  below(item: XmlElement, steps: number, lists: readonly NodeJson[]): Numbers | null {
    const { styles } = this.file.reading
    this.levels ??= readNumbering(this.file.part('numbering'), styles)
    const settings = child(item, 'pPr')
    const [numbers, styleId] = [child(settings, 'numPr'), valueIn(settings, 'pStyle')]
    const given = styles.resolve(styleId).para
    const numId = valueIn(numbers, 'numId') || given.numId
    if (!numId) return null
    const at = (level: number | undefined) => new ListCounter(this.levels!).next(numId, level, styleId)
    const above = at(numberOf(valueIn(numbers, 'ilvl')) ?? given.ilvl).level
    const [list, around] = [lists.at(-1)!, lists.slice(0, -1)]
    const { level, kind, label, isShown, styleIn } = at(above + steps)
    const usual = shownStyle(list.type, around)
    const style = list.attrs?.listStyle ?? usual
    const isSame = label && isShown && kind === list.type && (styleIn(around) ?? usual) === style
    const number = isSame ? numId : this.ownList(list, style, level)
    if (number === null) return null
    return {
      numPr: `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${number}"/></w:numPr>`,
      looks: isSame || kind === 'bulletList' ? [] : this.looksOn(numId, above),
    }
  }

  /** What the file's list sets of the look of its numbers. */
  private looksOn(numId: string, level: number): XmlElement[] {
    const numbering = this.file.part('numbering')
    const named = (holder: XmlElement | undefined, name: string, key: string, value: string) =>
      holder && childrenNamed(holder, name).find(element => attribute(element, key) === value)
    const list = named(numbering, 'num', 'numId', numId)
    const override = child(named(list, 'lvlOverride', 'ilvl', String(level)), 'lvl')
    const definition = named(numbering, 'abstractNum', 'abstractNumId', valueIn(list, 'abstractNumId'))
    const look = child(override ?? named(definition, 'lvl', 'ilvl', String(level)), 'rPr')
    return look ? elementsIn(look) : []
  }

  /** Where the file's list has other numbers on that level than the page. */
  private ownList(list: NodeJson, style: string, level: number): number | null {
    if (list.type === 'taskList' || style === 'multilevel') return null
    const known = this.own.get(list)
    if (known !== undefined) return known
    const number =
      list.type === 'orderedList'
        ? this.numbering.numbers(style, level, true, 1, list.content?.length ?? 0)
        : this.numbering.bullets(style, level, true)
    this.own.set(list, number)
    return number
  }
}
