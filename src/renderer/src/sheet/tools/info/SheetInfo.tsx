// The Info page: where the workbook is kept, what it holds, its versions and its properties.

import { type ReactNode, useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react'
import { bridge } from '../../../../../bridge'
import { tr, trAs } from '../../../i18n'
import { dateOf, labelOf } from '../../../lib/versionNames'
import { Btn, CommandMenu, Icon, type IconName, keepTabInside, type MenuCommand, Popover } from '../../../ui'
import { FILE_STATES } from '../../../ui/documentFile'
import { topBox } from '../../../ui/layers'
import { type HostedProps, type SheetController, useController, useWatch } from '../../commands'
import { PropertyColumn } from './PropertyColumn'
import { inspect } from './properties'
import { useVersions } from './useVersions'
import './info.css'

/**
 * Draws the Info page over the workbook: cards for protection, inspection, versions and saving,
 * with the property column beside them. What it shows is gathered in `SheetInfo` from the
 * controller, the document store, `useVersions` and a repeated question whether all is saved.
 * Commands that work on the sheet itself first close the page through `onClose`, while removing
 * properties, saving and restoring versions leave it open. Escape is caught at the window, ahead
 * of the page's own elements.
 */
const LOOK_AGAIN = 1000 // ms

/**
 * `pane` is used twice, as the value compared with `review.pane` and as the name of the method on
 * `review` that opens it, so the two must stay the same word.
 */
const CHECKS = [
  { pane: 'accessibility', label: 'فحص إمكانية الوصول', hint: 'ما قد يصعب على ذوي الإعاقة قراءته' },
  { pane: 'performance', label: 'فحص الأداء', hint: 'خلايا منسقة بلا فائدة تكبّر الملف' },
] as const

async function removeProps({ dialogs, book }: SheetController): Promise<void> {
  const isSure = await dialogs.confirm(
    'إزالة خصائص المستند',
    'ستُحذف الخصائص المكتوبة في هذا المصنف، مثل العنوان والمؤلف والشركة.',
    { submit: 'إزالة', danger: true },
  )
  // Drops the whole record, not just the fields that the page can edit: the last printing and
  // `lastBy` go with it. Declining leaves everything as it was.
  if (isSure) book.setProp('docProps', null)
}

/** Whether all changes are in the account. */
function useSaved({ screen }: SheetController): boolean {
  // Until the first answer arrives the page says that changes are still on their way, rather than
  // promising too much.
  const [isSaved, setSaved] = useState(false)
  useEffect(() => {
    const look = () => void screen.saved().then(setSaved)
    const timer = setInterval(look, LOOK_AGAIN)
    // Asks at once as well, or the first answer would be a second late.
    look()
    return () => clearInterval(timer)
  }, [screen])
  return isSaved
}

/** An open menu has taken the key before, and a dialog or a property's field takes it afterwards. */
function useEscape(onClose: () => void): void {
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      // In these cases the event is left untouched, so that the open layer or the input can deal
      // with it. The input's own handler runs later than this capturing one, which is why its
      // focus has to be checked here.
      if (event.key !== 'Escape' || topBox() || document.activeElement?.matches('.sheet-info input')) return
      // Nothing further may act on the same key press, neither other listeners on the window nor
      // the elements below.
      event.stopImmediatePropagation()
      onClose()
    }
    window.addEventListener('keydown', onKey, true)
    return () => window.removeEventListener('keydown', onKey, true)
  }, [onClose])
}

export function SheetInfo({ onClose }: HostedProps<void>) {
  const ctl = useController()
  const { screen, book } = ctl
  // Used only to renew the findings: `book` stays the same object while its content changes, so it
  // could not tell the memo to run again.
  const version = useWatch(({ version }) => version)
  // The result is not used; the subscription draws the page again when the links change, and
  // `fileOf` then reads the current one. React compares what `links` returns, so it must give the
  // same value as long as nothing has changed.
  useSyncExternalStore(screen.store.subscribe, screen.store.links)
  const file = screen.store.fileOf(screen.docId)
  // Null for a workbook without a linked file. The path line, the finding about the path and the
  // related documents all depend on it.
  const path = file?.path ?? null
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version stands for the workbook's content
  const findings = useMemo(() => inspect(book, !!path), [book, path, version])
  // Called once for the whole page, so that the save command, the toggle and the list share one
  // state: while `isBusy` is set, neither saving nor restoring can be started.
  const versions = useVersions(ctl)
  const isSaved = useSaved(ctl)
  const back = useRef<HTMLButtonElement>(null)
  // Brings the keyboard into the page on opening; from there `keepTabInside` handles its keys.
  useEffect(() => back.current?.focus(), [])
  useEscape(onClose)

  const { review } = ctl.cmd
  const checks = CHECKS.map(({ pane, ...words }) => ({
    ...words,
    run: () => {
      onClose()
      // A pane that is already showing is left alone, and closing the page is enough to reveal it.
      if (review.pane !== pane) review[pane]()
    },
  }))
  // Does not close the page: the question appears above it, and the findings follow once the
  // record is gone.
  const remove = {
    label: 'إزالة خصائص المستند',
    hint: 'حذف العنوان والمؤلف وما شابه',
    run: () => removeProps(ctl),
  }
  const save = {
    label: 'حفظ نسخة الآن',
    hint: 'نسخة باسمك تعود إليها لاحقًا',
    disabled: versions.isBusy,
    run: versions.saveNow,
  }
  return (
    <div
      className="sheet-info"
      role="dialog"
      aria-label={trAs('معلومات', 'Information')}
      data-keeps-focus
      tabIndex={-1}
      onKeyDown={keepTabInside}
    >
      <button
        ref={back}
        type="button"
        className="icon-btn info-back"
        aria-label={tr('رجوع إلى المصنف')}
        title={tr('رجوع')}
        onClick={onClose}
      >
        <Icon name="back" />
      </button>
      <header>
        <h1>{trAs('معلومات', 'Information')}</h1>
        <bdi dir="auto">{screen.title()}</bdi>
        {path && <Location path={path} />}
      </header>
      <div className="info-cards">
        <ProtectionCard onClose={onClose} />
        <Card
          title="فحص المصنف"
          tile={<MenuTile icon="shield-check" label="فحص المشكلات" items={[...checks, remove]} />}
        >
          <p>
            {tr(
              findings.length
                ? 'قبل نشر هذا الملف، انتبه إلى أنه يحتوي على:'
                : 'لا يحتوي هذا الملف على ما يحتاج إلى انتباه قبل نشره.',
            )}
          </p>
          <ul className="info-findings">
            {findings.map(name => (
              <li key={name}>{tr(name)}</li>
            ))}
          </ul>
        </Card>
        <Card
          title="سجل النسخ"
          tile={
            <Btn
              icon={<Icon name="history" />}
              label="سجل النسخ"
              large
              isOpen={versions.isOpen}
              onClick={versions.toggle}
            />
          }
        >
          <p>{tr('اعرض النسخ السابقة واستعدها.')}</p>
          {versions.isOpen && <VersionList {...versions} />}
        </Card>
        <Card title="إدارة المصنف" tile={<MenuTile icon="versions" label="إدارة المصنف" items={[save]} />}>
          <p>
            {tr(
              isSaved
                ? 'كل التغييرات محفوظة في هذا المصنف.'
                : 'توجد تغييرات لم تصل إلى حسابك بعد، وتُحفظ على هذا الجهاز.',
            )}
          </p>
          {file && <p>{tr(FILE_STATES[file.behind ? 'behind' : 'same'])}</p>}
        </Card>
      </div>
      <PropertyColumn path={path} />
    </div>
  )
}

function ProtectionCard({ onClose }: { onClose: () => void }) {
  const { review } = useController().cmd
  // The flags choose the wording only. The same command runs in both states, so it has to turn
  // protection on or off by itself.
  const [sheet, book] = useWatch(() => [review.sheetProtected, review.bookProtected])
  // Wraps a command so that the page is gone before it runs. The command is called without its
  // object and must not rely on `this`.
  const closing = (command: () => void) => () => {
    onClose()
    command()
  }
  const items = [
    {
      label: sheet ? 'إلغاء حماية الورقة الحالية' : 'حماية الورقة الحالية',
      hint: 'التحكم في التغييرات داخل هذه الورقة',
      run: closing(review.protectSheet),
    },
    {
      label: book ? 'إلغاء حماية بنية المصنف' : 'حماية بنية المصنف',
      hint: 'منع إضافة الأوراق أو حذفها أو نقلها',
      run: closing(review.protectBook),
    },
  ]
  return (
    <Card title="حماية المصنف" tile={<MenuTile icon="lock" label="حماية المصنف" items={items} />}>
      <p>{tr('تحكم في أنواع التغييرات التي يستطيع الآخرون إجراؤها على هذا المصنف.')}</p>
      {sheet && <p className="info-protected">{tr('الورقة الحالية محمية.')}</p>}
      {book && <p className="info-protected">{tr('بنية المصنف محمية.')}</p>}
    </Card>
  )
}

function Location({ path }: { path: string }) {
  const ctl = useController()
  // The browser may refuse access to the clipboard, so success is announced only after the write,
  // and a refusal is logged and told as well.
  const copy = () =>
    navigator.clipboard.writeText(path).then(
      () => ctl.toast('تم نسخ المسار'),
      error => {
        console.error('[info]', error)
        ctl.toast('حدث خطأ غير متوقع. حاول مرة أخرى.')
      },
    )
  return (
    <div className="info-location">
      <p>
        <bdi dir="ltr" translate="no">
          {path}
        </bdi>
      </p>
      <button type="button" className="btn" onClick={copy}>
        {tr('نسخ المسار')}
      </button>
      <button type="button" className="btn" onClick={() => void bridge?.files.show(path)}>
        {tr('فتح موقع الملف')}
      </button>
    </div>
  )
}

/**
 * Passes the popover's `close` on to the menu, so that the commands themselves need not know about
 * the popover.
 */
function MenuTile({ icon, label, items }: { icon: IconName; label: string; items: readonly MenuCommand[] }) {
  return (
    <Popover icon={<Icon name={icon} />} label={label} large>
      {close => <CommandMenu rows={items} close={close} />}
    </Popover>
  )
}

/**
 * The title is translated here and must be handed over untranslated; the texts inside are
 * translated by whoever writes them.
 */
function Card({ title, tile, children }: { title: string; tile: ReactNode; children: ReactNode }) {
  return (
    <section className="info-card">
      {tile}
      <div>
        <h2>{tr(title)}</h2>
        {children}
      </div>
    </section>
  )
}

/**
 * A missing list shows neither rows nor the notice that there are none; that notice needs a list
 * that is there and empty. `isBusy` blocks all the buttons together, so a second restore cannot be
 * started from here during the first.
 */
function VersionList({ list, message, isBusy, restore }: ReturnType<typeof useVersions>) {
  return (
    <>
      {message && (
        <p className="error" role="alert">
          {tr(message)}
        </p>
      )}
      {list?.length === 0 && <p>{tr('لا توجد نسخ بعد.')}</p>}
      <ul className="info-versions">
        {list?.map(version => (
          <li key={version.id}>
            <b dir="auto">{labelOf(version)}</b>
            <small>{dateOf(version)}</small>
            <button type="button" className="btn" disabled={isBusy} onClick={() => void restore(version)}>
              {tr('استعادة')}
            </button>
          </li>
        ))}
      </ul>
    </>
  )
}
