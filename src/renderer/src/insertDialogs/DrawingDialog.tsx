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

type Props<Spec extends DrawingSpec> = DrawingDialogProps<Spec> & {
  /** Shows the chart dialog's messages. */
  notify: (message: string) => void
  /** What the app makes of a chart when it places it, for the preview. */
  asPlaced?: (spec: DrawingSpec) => DrawingSpec
}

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
