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
