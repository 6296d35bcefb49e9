// The tools for whole pages.

import { tr, trWith } from '../../i18n'
import { Tool } from './Tool'
import type { PageTools } from './usePageTools'

interface PageBarProps {
  tools: PageTools
  count: number
  onExtract: () => void
}

export function PageBar({ tools, count, onExtract }: PageBarProps) {
  const { chosen, working, canChange } = tools
  const hasPages = chosen.length > 0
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
        disabled={!canChange || !hasPages}
        onClick={() => tools.rotate(-90)}
      />
      <Tool
        icon="rotate-right"
        label="تدوير لليمين"
        disabled={!canChange || !hasPages}
        onClick={() => tools.rotate(90)}
      />
      <Tool
        icon="up"
        label="نقل للأعلى"
        disabled={!canChange || !hasPages || chosen[0] === 0}
        onClick={() => tools.moveBy(-1)}
      />
      <Tool
        icon="down"
        label="نقل للأسفل"
        disabled={!canChange || !hasPages || chosen.at(-1) === count - 1}
        onClick={() => tools.moveBy(1)}
      />
      <Tool
        icon="trash"
        label="حذف الصفحات"
        text="حذف"
        hint="حذف الصفحات المحددة (Delete)"
        disabled={!canChange || !hasPages || chosen.length >= count}
        onClick={tools.remove}
      />
      <span className="pdf-line" />
      <Tool
        icon="merge-files"
        label="إدراج من ملف"
        text="إدراج من ملف"
        hint="إضافة صفحات من ملفات PDF أخرى بعد الصفحة المحددة"
        disabled={!canChange}
        onClick={tools.insertFiles}
      />
      <Tool
        icon="page-insert"
        label="صفحة فارغة"
        text="صفحة فارغة"
        hint="صفحة فارغة بعد الصفحة المحددة"
        disabled={!canChange}
        onClick={tools.insertBlank}
      />
      <Tool
        icon="page-extract"
        label="استخراج"
        text="استخراج"
        hint="حفظ الصفحات المحددة في ملف PDF جديد"
        disabled={!canChange || !hasPages}
        onClick={onExtract}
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
