// What references lead to. Files give one place several names, and nobody sees them.
import type { NodeJson } from '../../schema'

const targets = new WeakMap<NodeJson, string>()

/** By which a reference is compared: the same for all names of a paragraph. */
export const targetOf = (reference: NodeJson): string =>
  targets.get(reference) ?? String(reference.attrs?.target ?? '')

/** Before two texts are compared. */
export function noteTargets(texts: readonly (readonly NodeJson[])[]): void {
  const others = new Map<string, string>()
  const placeOfName = (name: string): string => {
    const other = others.get(name)
    return other === undefined ? name : placeOfName(other)
  }
  const references: NodeJson[] = []
  const visit = ({ content = [] }: NodeJson): void => {
    const names = content.flatMap(({ type, attrs }) => (type === 'bookmark' ? [String(attrs?.name)] : []))
    const [first, ...rest] = names.map(placeOfName)
    for (const place of rest)
      if (placeOfName(place) !== placeOfName(first)) others.set(placeOfName(place), first)
    for (const node of content) {
      // In one paragraph there may be several notes.
      if (node.type === 'crossRef' && node.attrs?.show !== 'noteNumber') references.push(node)
      visit(node)
    }
  }
  for (const content of texts) visit({ type: 'doc', content: [...content] })
  for (const reference of references) targets.set(reference, placeOfName(targetOf(reference)))
}
