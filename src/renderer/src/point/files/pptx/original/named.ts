// Relationships that the XML of a part names where it needs them: what a change took its name from stays behind.
import type { WrittenRelationship } from '../../../../office'

const NAMED =
  /^(image|hyperlink|chart|oleObject|package|control|audio|video|media|slide|diagram(?!Drawing)\w+|chartEx)$/

export const kindOf = (type: string): string => type.slice(type.lastIndexOf('/') + 1)

export function isNoLongerNamed(
  { id, type }: Pick<WrittenRelationship, 'id' | 'type'>,
  before: string | undefined,
  now: string,
): boolean {
  const isIn = (text?: string) => !!text?.includes(`"${id}"`)
  return NAMED.test(kindOf(type)) && !isIn(now) && isIn(before)
}

const shapesNamed = (xml = '') => new Set([...xml.matchAll(/\sspid="([^"]+)"/g)].map(([, id]) => id))

/**
 * The old drawing beside a slide without its pictures of embedded objects that are no longer there: LibreOffice shows each
 * that no object takes.
 */
export function withoutStandIns(drawing: string, before: string | undefined, now: string): string {
  const left = shapesNamed(now)
  const gone = [...shapesNamed(before)].filter(id => !left.has(id))
  return drawing.replace(/<v:(\w+)\s[^>]*?\bid="([^"]+)"[\s\S]*?<\/v:\1>/g, (shape, _kind, id) =>
    gone.includes(id) ? '' : shape,
  )
}
