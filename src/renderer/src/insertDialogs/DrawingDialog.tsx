// The dialog that belongs to a drawing's kind.

import type { ComponentType } from 'react'
import type { DrawingSpec } from '../drawing'
import { ChartDialog } from './ChartDialog'
import { EquationDialog } from './EquationDialog'
import type { DrawingDialogProps } from './fields'
import { IconDialog } from './IconDialog'
import { ShapeDialog } from './ShapeDialog'
import { SignatureDialog } from './SignatureDialog'
import { SmartArtDialog } from './SmartArtDialog'
import { WordArtDialog } from './WordArtDialog'

/** `notify` shows the chart dialog's messages. */
type Props<Spec extends DrawingSpec> = DrawingDialogProps<Spec> & { notify: (message: string) => void }

const DIALOGS: {
  [Kind in DrawingSpec['kind']]?: ComponentType<Props<Extract<DrawingSpec, { kind: Kind }>>>
} = {
  shape: ShapeDialog,
  wordart: WordArtDialog,
  smartart: SmartArtDialog,
  chart: ChartDialog,
  signature: SignatureDialog,
  equation: EquationDialog,
  icon: IconDialog,
}

export const hasDialog = (spec: DrawingSpec): boolean => Object.hasOwn(DIALOGS, spec.kind)

/** Nothing for a kind without a dialog. */
export function DrawingDialog(props: Props<DrawingSpec>) {
  if (!hasDialog(props.spec)) return null
  const Dialog = DIALOGS[props.spec.kind] as ComponentType<Props<DrawingSpec>>
  return <Dialog {...props} />
}
