// The styles that people made here, in a Word file. Their ids tell them; LibreOffice gives all styles ids of its own, and
// keeps their names and that they are nobody else's.
import { signOf } from '../../../../office'
import { PARAGRAPH_STYLES, type ParagraphStyle } from '../names'
import { isCarriedStyle } from './carriedStyles'
import type { Dialect } from './dialects'
import type { StyleTable } from './styles'

export interface OwnStyle {
  id: string // in the document
  /** What a paragraph of it belongs to besides, as a quotation. */
  role?: ParagraphStyle
}

const OWN_ID = /^NS([a-z0-9]{1,16})(?:-(\w+))?$/i
const ROLES = Object.keys(PARAGRAPH_STYLES) as ParagraphStyle[]

export class OwnStyles {
  private readonly renamed = new Map<string, OwnStyle>()

  constructor(
    { styles }: StyleTable,
    private readonly dialect: Dialect,
  ) {
    if (!dialect.stylesNameBlocks || !dialect.renamesStyles) return
    const made = [...styles].filter(
      ([id, { type, isCustom, title }]) =>
        isCustom && type === 'paragraph' && !OWN_ID.test(id) && !isCarriedStyle(title),
    )
    for (const [id, { title }] of made) this.renamed.set(id, { id: idFrom(title) })
    for (const [id, { title, basedOn }] of made) {
      const role = ROLES.find(one => title.endsWith(` (${PARAGRAPH_STYLES[one].name})`))
      const own = role && this.of(basedOn)
      if (own) this.renamed.set(id, { ...own, role })
    }
  }

  of(styleId: string): OwnStyle | undefined {
    if (!this.dialect.stylesNameBlocks) return undefined
    const [, id, roleId] = OWN_ID.exec(styleId) ?? []
    if (!id) return this.renamed.get(styleId)
    return { id, role: ROLES.find(role => PARAGRAPH_STYLES[role].id === roleId) }
  }
}

/** The same for the same name, so that lines pasted from one such document into another find their style there. */
const idFrom = (title: string) => signOf(new TextEncoder().encode(title)).replace('-', '')
