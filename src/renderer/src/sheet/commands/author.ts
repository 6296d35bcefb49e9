// The name under which this window signs comments and logged changes.

import { tr } from '../../i18n'
import type { SheetController } from './controller'

export function authorOf({ screen }: SheetController): string {
  const { name, email } = screen.session.user
  return name || email || tr('أنا')
}
