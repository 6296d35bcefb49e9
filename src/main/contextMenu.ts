// The menu of a page where it shows none of its own: spelling, then the clipboard.
import type { Guest } from './door'
import type { Host } from './host'
import { tr } from './i18n'
import type { MenuItem, MenuPlace } from './messages'

const MAX_SUGGESTIONS = 6

export function contextMenuService({ door }: Host): void {
  // One setting for all pages: the guest that set it last decides, and anything but true turns it
  // off.
  let isSpelling = true
  door.handle('spell:set', (_guest, enabled) => {
    isSpelling = enabled === true
  })

  // Asks the page twice: whether the word is wrong, then what could replace it. No answer to the
  // first adds nothing to the menu; a wrong word without suggestions gets a label that has no
  // action.
  async function spelling(guest: Guest, word: string): Promise<MenuItem[]> {
    if (!isSpelling || !word) return []
    const wrong = await door.ask(guest, 'spell:check', [word])
    if (!wrong?.length) return []
    const found = (await door.ask(guest, 'spell:suggest', word)) ?? []
    const suggestions = found.slice(0, MAX_SUGGESTIONS).map(label => ({ label, action: 'replace' as const }))
    return [
      ...(suggestions.length ? suggestions : [{ label: tr('لا توجد اقتراحات') }]),
      { label: tr('إضافة إلى القاموس'), action: 'learn' },
    ]
  }

  // Without a selection, cut and copy keep their places in editable text but carry no action.
  // Elsewhere the list is then empty. Cut is set apart only when spelling items stand above it.
  door.handle('page:menu', async (guest, { word, isEditable, hasSelection }: MenuPlace) => {
    const copy: MenuItem = { label: tr('نسخ'), action: hasSelection ? 'copy' : undefined }
    if (!isEditable) return hasSelection ? [copy] : []
    const words = await spelling(guest, word)
    return [
      ...words,
      { label: tr('قص'), action: hasSelection ? 'cut' : undefined, isApart: words.length > 0 },
      copy,
      { label: tr('لصق'), action: 'paste' },
      { label: tr('تحديد الكل'), action: 'select-all' },
    ]
  })
}
