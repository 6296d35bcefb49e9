// The controls that the Transitions tab, the Animations tab and the animation pane share.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { ChoiceInput, Icon } from '../../../ui'
import type { PointCommands } from '../../commands'
import type { EffectOption } from '../../motion'
import { ChoiceDrop } from '../pickers'
import './motion.css'

const STARTS = [
  { value: 'click', label: 'عند النقر' },
  { value: 'with', label: 'مع السابق' },
  { value: 'after', label: 'بعد السابق' },
] as const

export function StartChoice({ cmd }: { cmd: PointCommands }) {
  const { curAnim } = cmd
  return (
    <ChoiceInput
      label="بدء الحركة"
      options={STARTS}
      value={curAnim?.start ?? 'click'}
      disabled={!curAnim}
      onChange={start => cmd.setAnimTiming({ start })}
    />
  )
}

/** Whether the current animation has a neighbour on that side. */
export function canMove({ anims, curAnims }: PointCommands, dir: 1 | -1): boolean {
  const end = anims.at(dir < 0 ? 0 : -1)
  return curAnims.length > 0 && !curAnims.some(({ id }) => id === end?.id)
}

interface EffectOptionsProps {
  opts?: readonly EffectOption[]
  current?: string
  onPick: (id: string) => void
}

export function EffectOptions({ opts, current, onPick }: EffectOptionsProps) {
  return (
    <ChoiceDrop
      large
      icon={<Icon name="options" />}
      label="خيارات التأثير"
      disabled={!opts}
      options={opts?.map(({ id, ...names }) => ({ value: id, ...names })) ?? []}
      current={current ?? opts?.[0].id}
      onPick={onPick}
    />
  )
}

/** Of a duration: an entry that is not above 0 changes nothing. */
export const lasting = (most: number) => (entry: number) =>
  entry > 0 ? Math.min(most, Math.max(0.01, Math.round(entry * 100) / 100)) : undefined

export const waiting = (most: number) => (entry: number) => Math.min(most, Math.max(0, entry))

interface SecondsInputProps {
  label: string
  /** Without one the field is disabled. */
  value?: number
  step: number
  /** What an entry stands for; an empty field is 0. */
  read: (entry: number) => number | undefined
  onChange: (seconds: number) => void
}

/** Every entry counts at once, and what is being typed stays as it is: "0.5" begins with a 0. */
export function SecondsInput({ label, value, step, read, onChange }: SecondsInputProps) {
  const [typed, setTyped] = useState<{ text: string; value?: number }>()
  return (
    <input
      type="number"
      aria-label={tr(label)}
      data-ar={label}
      min={0}
      step={step}
      disabled={value === undefined}
      value={typed && typed.value === value ? typed.text : (value ?? '')}
      onChange={({ target, nativeEvent }) => {
        const seconds = read(Number(target.value) || 0)
        const isStepper = !(nativeEvent as InputEvent).inputType
        setTyped(isStepper ? undefined : { text: target.value, value: seconds ?? value })
        if (seconds !== undefined) onChange(seconds)
      }}
      onBlur={() => setTyped(undefined)}
    />
  )
}
