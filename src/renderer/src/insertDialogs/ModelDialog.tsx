// Turning a 3D model to the angle at which it is inserted, as a picture.

import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { FileFilter, OpenedFile } from '../../../bridge'
import { tr } from '../i18n'
import { Modal } from '../ui'
import type { ModelViewer } from './modelViewer'
import './insertDialogs.css'

/**
 * Shows a 3D model on a canvas and hands over a snapshot of it as a picture. The viewer is
 * imported and started in an effect, and submitting stays disabled until it is ready. A model that
 * cannot be opened brings a message and closes the dialog.
 */
export const MODEL_FILES: FileFilter[] = [
  { name: 'نموذج ثلاثي الأبعاد', extensions: ['glb', 'gltf', 'obj', 'stl'] },
]

// Of the inserted picture, which has twice as many px.
const WIDTH = 420
/**
 * The canvas has 840 by 630 px for a picture inserted at 420 by 315.
 */
const HEIGHT = 315

interface ModelDialogProps {
  file: Pick<OpenedFile, 'name' | 'data'>
  onDone: (src: string, width: number, height: number) => void
  onClose: () => void
  notify: (message: string) => void
}

export function ModelDialog({ file, onDone, onClose, notify }: ModelDialogProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const [viewer, setViewer] = useState<ModelViewer | null>(null)
  // An effect event sees the latest notify and onClose without being a dependency, so new
  // callbacks from the parent do not load the model again.
  const refuse = useEffectEvent(() => {
    notify('تعذّر فتح هذا النموذج. الصيغ المدعومة: glb وgltf وobj وstl.')
    onClose()
  })

  useEffect(() => {
    let closed = false
    let shown: ModelViewer | undefined
    const show = async () => {
      const { viewModel } = await import('./modelViewer')
      if (closed || !canvas.current) return
      shown = await viewModel(canvas.current, file.name, file.data)
      // If the dialog closed while the model was loading, the cleanup ran before there was a
      // viewer to dispose of, so it is done here.
      if (closed) shown.dispose()
      else setViewer(shown)
    }
    show().catch(error => {
      console.warn('[3d]', error)
      // After closing, a failure is only logged: the user has already left.
      if (!closed) refuse()
    })
    return () => {
      closed = true
      // Covers a viewer that was finished before closing; one still loading is undefined here and
      // is disposed of in show.
      shown?.dispose()
    }
  }, [file])

  return (
    <Modal
      title="نموذج ثلاثي الأبعاد"
      disabled={!viewer}
      onSubmit={() => viewer && onDone(viewer.snapshot(), WIDTH, HEIGHT)}
      onClose={onClose}
    >
      <canvas ref={canvas} className="model-view" width={2 * WIDTH} height={2 * HEIGHT} />
      <p className="hint">
        {tr('اسحب لتدوير النموذج، واستخدم عجلة الماوس للتقريب. يُدرج بالزاوية التي تختارها كصورة.')}
      </p>
    </Modal>
  )
}
