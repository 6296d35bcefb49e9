// Reading a 3D model from the bytes of one file: glTF, STL or OBJ.

import { LoadingManager, Mesh, MeshStandardMaterial, type Object3D } from 'three'
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import { OBJLoader } from 'three/addons/loaders/OBJLoader.js'
import { STLLoader } from 'three/addons/loaders/STLLoader.js'

const NEUTRAL = '#8fa3b5'
const neutral = () => new MeshStandardMaterial({ color: NEUTRAL, metalness: 0.1, roughness: 0.6 })

/** A file can name web addresses for its buffers and pictures: those read as empty, and nobody is asked. */
const ownContent = () =>
  new LoadingManager().setURLModifier(address => (/^(data|blob):/i.test(address) ? address : 'data:,'))

async function readGltf(bytes: ArrayBuffer): Promise<Object3D> {
  return (await new GLTFLoader(ownContent()).parseAsync(bytes, '')).scene
}

function readStl(bytes: ArrayBuffer): Object3D {
  const geometry = new STLLoader().parse(bytes)
  geometry.computeVertexNormals() // many programs write zeros, which show black
  return new Mesh(geometry, neutral())
}

function readObj(bytes: ArrayBuffer): Object3D {
  const model = new OBJLoader().parse(new TextDecoder().decode(bytes))
  const material = neutral()
  model.traverse(part => {
    if (part instanceof Mesh) part.material = material
  })
  return model
}

const READERS: Record<string, (bytes: ArrayBuffer) => Object3D | Promise<Object3D>> = {
  glb: readGltf,
  gltf: readGltf,
  stl: readStl,
  obj: readObj,
}

/** Fails with "unsupported" for another kind of file. */
export async function parseModel(name: string, data: Uint8Array): Promise<Object3D> {
  const kind = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
  if (!Object.hasOwn(READERS, kind)) throw new Error('unsupported')
  return READERS[kind](new Uint8Array(data).buffer)
}
