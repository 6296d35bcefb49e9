// The interface table: the English of every Arabic interface text, read by the pages and the host alike.

import drawing from './drawing.data.json' with { type: 'json' }
import given from './en.data.json' with { type: 'json' }
import host from './host.data.json' with { type: 'json' }
import pdf from './pdf.data.json' with { type: 'json' }
import point from './point.data.json' with { type: 'json' }
import sheet from './sheet.data.json' with { type: 'json' }
import shell from './shell.data.json' with { type: 'json' }
import word from './word.data.json' with { type: 'json' }

/** A new text goes into the file of its own area; the order here is the table's order. */
export const INTERFACE_TABLE: Readonly<Record<string, string>> = {
  ...given,
  ...shell,
  ...host,
  ...drawing,
  ...word,
  ...sheet,
  ...point,
  ...pdf,
}
