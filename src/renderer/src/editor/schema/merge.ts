// Merge fields of letters and labels: what is filled in once for each recipient.
import { mergeAttributes, Node } from '@tiptap/core'
import { attributes, fixedText, unwritten } from './html'
import { mergeFieldLabel, plainText } from './plainText'

/** All texts are "" by default; flags hold "1" for on. */
const FIELDS = {
  mergeField: ['name'],
  mergeIf: ['field', 'op', 'value', 'then', 'otherwise'],
  mergeRule: ['kind', 'name', 'prompt', 'value', 'field', 'op', 'once'],
  mergeBlock: [
    'kind',
    'nameFormat',
    'company',
    'postal',
    'country',
    'except',
    'greeting',
    'ending',
    'fallback',
  ],
}

function mergeNode(name: keyof typeof FIELDS, marker: string) {
  const ownsMarker = name === 'mergeField' // its marker holds the name itself
  return Node.create({
    name,
    group: 'inline',
    inline: true,
    atom: true,
    addAttributes: () =>
      attributes({
        ...Object.fromEntries(
          FIELDS[name].map(key => [key, fixedText(ownsMarker ? marker : `data-${key.toLowerCase()}`)]),
        ),
        ...(ownsMarker && { switches: fixedText('data-switches') }), // of the field in a Word file
        format: unwritten(),
      }),
    parseHTML: () => [{ tag: `span[${marker}]` }],
    renderHTML: ({ node, HTMLAttributes }) => [
      'span',
      mergeAttributes(HTMLAttributes, ownsMarker ? {} : { [marker]: 'true' }, { class: 'merge-field' }),
      mergeFieldLabel({ type: name, attrs: node.attrs }),
    ],
    renderText: plainText,
  })
}

export const MergeField = mergeNode('mergeField', 'data-merge-field')
export const MergeIf = mergeNode('mergeIf', 'data-merge-if')
export const MergeRule = mergeNode('mergeRule', 'data-merge-rule')
export const MergeBlock = mergeNode('mergeBlock', 'data-merge-block')
