// The editor's own items of the status bar.

import { tr, trWith } from '../../../i18n'
import { Icon, type IconName, stop } from '../../../ui'
import type { PointProps } from '../../commands'
import { plainText } from '../../model'
import { LEAST_ZOOM, MOST_ZOOM, zoomIn, zoomOut } from '../../stage/zoom'
import { sectionStart } from '../../structure'
import { sectionName } from '../slides'
import './status.css'

/**
 * The most characters of the slide's title that the bar shows; the rest is cut without a sign.
 */
const TITLE_LENGTH = 60

/**
 * Labels come in Arabic and are translated when drawn. `title` is only for a hint that says more
 * than the label.
 */
interface StatusButtonProps {
  icon: IconName
  label: string
  title?: string
  showLabel?: boolean
  pressed?: boolean
  isOpen?: boolean // of a button that opens something, and closes it again
  onClick: () => void
}

/**
 * `pressed` and `isOpen` may be left out: React then writes no `aria-pressed` or `aria-expanded`,
 * so a plain button is not announced as a switch. False is written out, and means a switch that is
 * off. `data-ar` keeps the label as it was before translation.
 */
export function StatusButton(props: StatusButtonProps) {
  const { icon, label, title = label, showLabel, pressed, isOpen, onClick } = props
  return (
    <button
      type="button"
      className="status-button"
      aria-label={tr(label)}
      aria-pressed={pressed}
      aria-expanded={isOpen}
      title={tr(title)}
      data-ar={label}
      onMouseDown={stop}
      onClick={onClick}
    >
      <Icon name={icon} size={16} />
      {showLabel && tr(label)}
    </button>
  )
}

/**
 * The index counts from 0, so slide 0 of 12 reads as 1 of 12. Without slides nothing is drawn, and
 * a slide for which `sectionStart` finds no section shows its number alone.
 */
export function PlaceItem({ controller: { slides, slide, index } }: PointProps) {
  if (!slides.length) return null
  const section = slide && sectionStart(slides, slide.id)
  return (
    <>
      <span>{trWith('شريحة {0} من {1}', index + 1, slides.length)}</span>
      {section && (
        <span className="status-words" dir="auto">
          {sectionName(section)}
        </span>
      )}
    </>
  )
}

/** It fills the free width: what is listed after it stands at the bar's end. */
export function TitleItem({ cmd }: PointProps) {
  // The first box with the role 'title' counts. With no slide or no such box, `plainText` is given
  // undefined.
  const title = plainText(cmd.slide?.els.find(({ ph }) => ph === 'title')?.text)
  return (
    <span className="status-words status-title">
      <bdi dir="auto">{title.slice(0, TITLE_LENGTH)}</bdi>
    </span>
  )
}

/**
 * The notes are opened and closed by the same button, hence `isOpen` and not `pressed`.
 */
export const NotesItem = ({ cmd }: PointProps) => (
  <StatusButton showLabel icon="notes" label="الملاحظات" isOpen={cmd.notesOpen} onClick={cmd.toggleNotes} />
)

/**
 * Which views have a button is told by the list of views itself, through `inStatusBar`. As
 * `pressed` compares with the one current view, choosing another releases the last button.
 */
export const ViewsItem = ({ controller, cmd }: PointProps) =>
  controller.lists.views
    .filter(({ inStatusBar }) => inStatusBar)
    .map(({ id, icon, label }) => (
      <StatusButton
        key={id}
        icon={icon}
        label={label}
        pressed={cmd.view === id}
        onClick={() => cmd.setView(id)}
      />
    ))

/**
 * `scale` is the size the slide is drawn at, `cmd.zoom` the one that was chosen, with null for
 * fitting the window. The slider and the number follow `scale`, so they tell the true size while
 * fitting too. A scale of 0.734 shows as 73%, and the plus and minus buttons go on from 0.734, not
 * from the rounded number.
 */
export function ZoomItem({ controller: { scale }, cmd }: PointProps) {
  const percent = Math.round(scale * 100)
  return (
    <div className="zoom-group" role="group" aria-label={tr('تكبير/تصغير')}>
      <StatusButton icon="minus" label="تصغير" onClick={() => cmd.setZoom(zoomOut(scale))} />
      <input
        type="range"
        aria-label={tr('مستوى التكبير')}
        min={LEAST_ZOOM * 100}
        max={MOST_ZOOM * 100}
        value={percent}
        onChange={event => cmd.setZoom(Number(event.target.value) / 100)}
      />
      <StatusButton icon="plus" label="تكبير" onClick={() => cmd.setZoom(zoomIn(scale))} />
      <output>{percent}%</output>
      <StatusButton
        icon="fullscreen"
        label="ملاءمة للنافذة"
        title="ملاءمة الشريحة للنافذة"
        pressed={cmd.zoom === null}
        onClick={() => cmd.setZoom(null)}
      />
    </div>
  )
}
