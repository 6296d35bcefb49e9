// File names: what a document is called on disk.

import { tr } from '../../i18n'
import { UNTITLED } from '../../lib/apps'

/** The document's name, fit for every file system. */
export function fileBase(title: string): string {
  const name = title.trim()
  return (name === UNTITLED ? tr(name) : name || tr('مستند')).replace(/[\\/:*?"<>|]/g, '-')
}
