// Create Forecast Worksheet: the forecast's picture beside its end, its confidence and its kind of chart.

import { useMemo, useState } from 'react'
import { tr, trWith } from '../../../i18n'
import { type Choice, ChoiceBox, FieldRow, Modal } from '../../../ui'
import { atEachStep, fit, paceOf } from '../../calc'
import { type Hosted, type HostedProps, useController } from '../../commands'
import { plainNumber, round15 } from '../../model/text/entry'
import { orderOf } from '../../model/text/typedDates'
import { type ForecastSettings, type History, makeForecastSheet } from '../../whatIf'
import { DateInput, momentOf, TextBox } from '../parts'
import { areDates, areMoments, PREVIEW, previewOf } from './preview'

export const FORECAST_DIALOG: Hosted<History> = { slot: 'dataDialog', View: ForecastDialog }

const CHARTS: readonly Choice<ForecastSettings['chart']>[] = [
  { value: 'line', label: 'خطي' },
  { value: 'column', label: 'عمودي', en: 'Column' },
]

interface SettingBoxProps {
  label: string
  type: 'number'
  min?: number
  max?: number
  step?: 'any'
  /** The setting as it counts. */
  value: string
  onChange: (typed: string) => void
}

/** Keeps what is being typed, however unfinished, until it is left. */
function SettingBox({ value, onChange, ...box }: SettingBoxProps) {
  const [typed, setTyped] = useState<string | null>(null)
  const type = (text: string) => {
    setTyped(text)
    onChange(text)
  }
  return <TextBox {...box} value={typed ?? value} onChange={type} onBlur={() => setTyped(null)} />
}

function ForecastDialog({ args: history, onClose }: HostedProps<History>) {
  const ctl = useController()
  const { timeline, values, step } = history
  const [end, setEnd] = useState(
    round15(paceOf({ t: timeline, step }).timeAfter(Math.max(3, Math.round(values.length / 3)))),
  )
  const [percent, setPercent] = useState(95)
  const [chart, setChart] = useState<ForecastSettings['chart']>('line')
  const fitted = useMemo(
    // biome-ignore lint/suspicious/noFocusedTests: it fits a curve
    () => (values.length < 3 ? null : fit(atEachStep({ t: timeline, y: values, step }))),
    [timeline, values, step],
  )
  const settings = { end, confidence: percent / 100, chart }

  const create = () => {
    onClose()
    void ctl.applyLarge('structure', values.length * 2, () =>
      ctl.goTo(makeForecastSheet(ctl.book, ctl.sheet, history, settings), 0, 0),
    )
  }
  return (
    <Modal
      title="إنشاء ورقة التوقعات"
      wide
      submit="إنشاء"
      disabled={!fitted}
      onSubmit={create}
      onClose={onClose}
    >
      <div className="forecast">
        <div className="forecast-preview">
          {fitted ? (
            <img
              src={previewOf(history, fitted, settings)}
              {...PREVIEW}
              alt={tr('التوقع')}
              draggable={false}
            />
          ) : (
            <p className="hint">
              {tr('حدد عمودين: الخط الزمني (تواريخ أو أرقام) والقيم، وفيهما ثلاث نقاط على الأقل.')}
            </p>
          )}
        </div>
        <div>
          {areDates(history) || areMoments(history) ? (
            <FieldRow label="نهاية التوقع">
              <DateInput
                order={orderOf(history.timeFormat)}
                hasTime={!areDates(history)}
                value={String(end)}
                onChange={text => setEnd(momentOf(text) ?? end)}
              />
            </FieldRow>
          ) : (
            <SettingBox
              label="نهاية التوقع"
              type="number"
              step="any"
              value={String(end)}
              onChange={text => setEnd(plainNumber(text) ?? end)}
            />
          )}
          <SettingBox
            label="فاصل الثقة %"
            type="number"
            min={1}
            max={99}
            value={String(percent)}
            onChange={text => setPercent(Math.min(99, Math.max(1, plainNumber(text) || 95)))}
          />
          <ChoiceBox label="المخطط" en="Chart" options={CHARTS} value={chart} onChange={setChart} />
          {fitted && (
            <p className="hint">
              {fitted.m > 1 ? trWith('موسمية مكتشفة: كل {0} نقطة', fitted.m) : tr('لا توجد موسمية واضحة')}
            </p>
          )}
        </div>
      </div>
    </Modal>
  )
}
