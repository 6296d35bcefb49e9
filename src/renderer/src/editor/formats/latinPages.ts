// Word and RTF files number their pages in Latin digits, also where the document has Arabic ones. So what names a page does
// the same there.
import { latinDigits } from '../../../../common/digits'
import type { NodeJson } from '../schema/json'
import type { SaveInput } from './records'

type Settings = Pick<SaveInput, 'layout'>

const isOther = ({ layout }: Settings) => layout.pageNumberFormat === 'arabic'

export const contentsInLatin = (input: SaveInput): SaveInput['toc'] =>
  isOther(input) ? input.toc.map(entry => ({ ...entry, page: latinDigits(String(entry.page)) })) : input.toc

export function referencesInLatin<Node extends NodeJson>(doc: Node, input: Settings): Node {
  const change = <Some extends NodeJson>(node: Some): Some => {
    const { type, attrs, content } = node
    if (type === 'crossRef' && attrs?.show === 'page')
      return { ...node, attrs: { ...attrs, cached: latinDigits(String(attrs.cached ?? '')) } }
    return content ? { ...node, content: content.map(change) } : node
  }
  return isOther(input) ? change(doc) : doc
}
