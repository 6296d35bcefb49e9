// A translated copy of a document, paragraph by paragraph.
import type { TranslateResult } from '../../../../bridge'
import type { DocumentJson, NodeJson } from '../schema'
import { acceptedDoc } from './resolve'

type Failure = Extract<TranslateResult, { error: string }>

const LEFT_OUT = ['insertion', 'formatChange', 'comment']

const isParagraph = ({ type }: NodeJson) => type === 'paragraph' || type === 'heading'

/**
 * Pieces of one paragraph join without a gap and blocks by line breaks: a list of the paragraphs
 * "one" and "two" reads "one\ntwo".
 */
function textOf(node: NodeJson): string {
  if (node.type === 'hardBreak') return ' '
  return node.text ?? (node.content ?? []).map(textOf).join(isParagraph(node) ? '' : '\n')
}

/** The text as it would read with every change accepted. */
export const finalText = (doc: DocumentJson): string => textOf(acceptedDoc(doc))

/** The first failure ends it. `to` is the language that `translate` answers in. */
export async function translateDoc(
  doc: DocumentJson,
  to: string,
  translate: (text: string) => Promise<TranslateResult>,
): Promise<{ doc: DocumentJson } | Failure> {
  // Shared by all the recursive calls: once it is set, every later node comes back untouched and
  // nothing more is sent to translate.
  let failure: Failure | undefined
  const copy = async (node: NodeJson): Promise<NodeJson> => {
    if (failure || !node.content) return node
    if (!isParagraph(node)) {
      const content: NodeJson[] = []
      // One after the other, so that a failure stops the requests that would follow it.
      for (const child of node.content) content.push(await copy(child))
      return { ...node, content }
    }
    // Deleted words are not translated, and they are absent from the copy of a paragraph that is.
    const kept = node.content.filter(({ marks }) => !marks?.some(({ type }) => type === 'deletion'))
    const source = kept.map(textOf).join('')
    // A paragraph of nothing but blanks costs no request.
    if (!source.trim()) return node
    const answer = await translate(source)
    if ('error' in answer) {
      failure = answer
      return node
    }
    // The answer is a single text, so the marks of the first piece stand for all: a bold first
    // word makes the whole paragraph bold, a plain one leaves it plain.
    const marks = kept.find(({ text }) => text)?.marks?.filter(({ type }) => !LEFT_OUT.includes(type))
    return {
      ...node,
      attrs: { ...node.attrs, dir: to === 'ar' ? 'rtl' : 'ltr', trackBlock: null },
      content: [{ type: 'text', text: answer.text, ...(marks?.length && { marks }) }],
    }
  }
  const translated = (await copy(doc)) as DocumentJson
  // A failure discards what was translated before it.
  return failure ?? { doc: translated }
}
