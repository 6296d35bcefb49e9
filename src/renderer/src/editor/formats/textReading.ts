// Plain text files, read whatever program wrote them: a paragraph for each line.
import { readText } from '../../office'
import type { DocumentJson } from '../schema/json'

export function readTxt(bytes: Uint8Array): DocumentJson {
  const lines = readText(bytes)
    .replace(/^\ufeff/, '')
    .replaceAll('\0', '')
    .split(/\r\n|\r|\n/)
  return {
    type: 'doc',
    content: lines.map(text => ({
      type: 'paragraph',
      ...(text && { content: [{ type: 'text', text }] }),
    })),
  }
}
