// A 3D model on a canvas, turned with the pointer. Large, so loaded at first use.

import {
  Box3,
  DirectionalLight,
  HemisphereLight,
  type Object3D,
  PerspectiveCamera,
  Scene,
  Vector3,
  WebGLRenderer,
} from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { parseModel } from './modelFiles'

export interface ModelViewer {
  /** The present view as a PNG data address, transparent around the model. */
  snapshot: () => string
  dispose: () => void
}

/** Moves the model's middle to the origin, and answers its size. */
function center(model: Object3D): number {
  const box = new Box3().setFromObject(model)
  const size = box.getSize(new Vector3()).length()
  // The readers of text formats pass over what they do not understand: a damaged file comes out as nothing.
  if (box.isEmpty() || !Number.isFinite(size)) throw new Error('nothing to show')
  model.position.sub(box.getCenter(new Vector3()))
  return size || 1
}

export async function viewModel(
  canvas: HTMLCanvasElement,
  name: string,
  data: Uint8Array,
): Promise<ModelViewer> {
  const model = await parseModel(name, data)
  const size = center(model)
  const sun = new DirectionalLight('#ffffff', 2)
  sun.position.set(3, 5, 4)
  const scene = new Scene().add(new HemisphereLight('#ffffff', '#444444', 2.2), sun, model)
  const camera = new PerspectiveCamera(40, canvas.width / canvas.height, size / 100, size * 100)
  camera.position.set(0.8, 0.6, 1.1).multiplyScalar(size)
  camera.lookAt(0, 0, 0)

  const renderer = new WebGLRenderer({ canvas, antialias: true, alpha: true, preserveDrawingBuffer: true })
  renderer.setSize(canvas.width, canvas.height, false)
  const controls = new OrbitControls(camera, canvas)
  controls.enableDamping = true
  const draw = () => renderer.render(scene, camera)
  renderer.setAnimationLoop(() => {
    controls.update()
    draw()
  })

  return {
    snapshot: () => {
      draw()
      return canvas.toDataURL('image/png')
    },
    dispose: () => {
      renderer.setAnimationLoop(null)
      controls.dispose()
      renderer.dispose()
      renderer.forceContextLoss() // a page may hold only a few
    },
  }
}
