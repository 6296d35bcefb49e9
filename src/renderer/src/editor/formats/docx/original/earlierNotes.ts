// Notes of documents that were opened when their links were not read yet: nobody took those away.
import type { DocumentJson, NodeJson } from '../../../schema/json'
import type { FileWithSources } from '../read'
import { firstContent } from '../read/notes'
import { NOTE_KINDS } from './noteIds'

/** The document with such notes as the file has them. Two that only their links tell apart stay as they are. */
export function withNoteLinks({ reading }: FileWithSources, doc: DocumentJson): DocumentJson {
  const present = new Map<string, string | null>()
  for (const kind of NOTE_KINDS) {
    for (const text of new Set(reading.notes[kind].texts.values())) {
      const first = firstContent(text)
      present.set(first, present.has(first) ? null : text)
    }
  }
  const visit = (node: NodeJson): NodeJson => {
    const now = node.type === 'noteRef' && present.get(node.attrs?.content)
    if (now && now !== node.attrs?.content) return { ...node, attrs: { ...node.attrs, content: now } }
    const content = node.content?.map(visit)
    return content?.some((inner, i) => inner !== node.content![i]) ? { ...node, content } : node
  }
  return visit(doc) as DocumentJson
}
