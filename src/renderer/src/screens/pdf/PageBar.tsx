// The tools for whole pages.

import { tr, trWith } from '../../i18n'
import { Tool } from './Tool'
import type { PageTools } from './usePageTools'

/**
 * Extracting is not among the actions of `PageTools`, but its button goes through `inTurn` like
 * the others.
 */
export type PageAction = keyof PageTools['actions'] | 'extract'

interface PageBarProps {
  tools: PageTools
  readOnly: boolean
  /**
   * The number of pages in the file. Indexes in `chosen` start at zero, so the last page is `count
   * - 1`.
   */
  count: number
  /** While pages are being changed, the next change waits for its turn. */
  inTurn: (name: PageAction) => () => void
}

/**
 * `inTurn` is called while rendering and returns the click handler. The other buttons stay enabled
 * during `working`, as their clicks wait for their turn; only deleting is blocked. Deleting also
 * needs a page to remain: with 3 pages, 2 chosen can go, all 3 cannot.
 */
export function PageBar({ tools, readOnly, count, inTurn }: PageBarProps) {
  // The move buttons rely on `chosen` being in ascending order: its first entry tells whether the
  // top is reached, its last whether the end is. With 5 pages and [3, 4] chosen, moving down is
  // off, as 4 is the last index.
  const { chosen, working } = tools
  // Turning, moving, deleting and extracting need a choice; the two insert buttons work without
  // one.
  const hasPages = chosen.length > 0
  // Several pages are counted, a single one is named by its number from one: [2] gives page 3, and
  // [2, 5] gives a count of 2.
  const label =
    chosen.length > 1
      ? trWith('المحدد {0} صفحة', chosen.length)
      : hasPages
        ? `الصفحة ${chosen[0]! + 1}`
        : 'الصفحات'
  return (
    <div className="pdf-tools pdf-page-bar" role="toolbar" data-region="pane" aria-label={tr('الصفحات')}>
      <span className="pdf-chosen">{tr(label)}</span>
      <Tool
        icon="rotate-left"
        label="تدوير لليسار"
        disabled={readOnly || !hasPages}
        onClick={inTurn('turnLeft')}
      />
      <Tool
        icon="rotate-right"
        label="تدوير لليمين"
        disabled={readOnly || !hasPages}
        onClick={inTurn('turnRight')}
      />
      <Tool
        icon="up"
        label="نقل للأعلى"
        disabled={readOnly || !hasPages || chosen[0] === 0}
        onClick={inTurn('moveUp')}
      />
      <Tool
        icon="down"
        label="نقل للأسفل"
        disabled={readOnly || !hasPages || chosen.at(-1) === count - 1}
        onClick={inTurn('moveDown')}
      />
      <Tool
        icon="trash"
        label="حذف الصفحات"
        text="حذف"
        hint="حذف الصفحات المحددة (Delete)"
        disabled={readOnly || !hasPages || chosen.length >= count || working} // a second click means the same pages
        once
        onClick={inTurn('remove')}
      />
      <span className="pdf-line" />
      <Tool
        icon="merge-files"
        label="إدراج من ملف"
        text="إدراج من ملف"
        hint="إضافة صفحات من ملفات PDF أخرى بعد الصفحة المحددة"
        disabled={readOnly}
        onClick={inTurn('insertFiles')}
      />
      <Tool
        icon="page-insert"
        label="صفحة فارغة"
        text="صفحة فارغة"
        hint="صفحة فارغة بعد الصفحة المحددة"
        disabled={readOnly}
        onClick={inTurn('insertBlank')}
      />
      <Tool
        icon="page-extract"
        label="استخراج"
        text="استخراج"
        hint="حفظ الصفحات المحددة في ملف PDF جديد"
        disabled={readOnly || !hasPages}
        onClick={inTurn('extract')}
      />
      {working && (
        <span className="pdf-working" role="status">
          <span className="pdf-spinner" />
          {tr('جارٍ العمل…')}
        </span>
      )}
    </div>
  )
}
