// Positioned objects: pictures with a spot of their own, picked, dragged, arranged and grouped.
import { Extension } from '@tiptap/core'
import { objectPicks } from '../../input/picks'
import { picturesBehind } from './behind'
import { objectDrag } from './drag'
import { objectKeys } from './keys'
import { chosenObjectTold } from './list'
import { pastedObjects } from './pasted'

export { pickedPositions } from '../../input/picks'
export { isPositioned } from '../../schema/spots'
export { type Alignment, alignObjects } from './align'
export { dropInText, goUnderLine } from './betweenLines'
export { captionBox, centred } from './captionBox'
export { groupObjects, ungroupObject } from './group'
export {
  listObjects,
  type ObjectEntry,
  selectObject,
  setAllHidden,
  setObjectAttrs,
} from './list'
export { bringForward, nextZ, sendBackward, stack } from './order'
export { followPaper } from './paper'
export {
  canFloat,
  isBoxed,
  type PageRect,
  pageRect,
  placeOfSpot,
  rotateObject,
  type SpotPreset,
  setPosition,
  setWrap,
  showPicture,
  type WrapKind,
  wrapChoices,
  wrapOf,
} from './place'
export { seenSpot } from './seen'

export const ObjectTools = Extension.create<{ onRefused: () => void }>({
  name: 'objectTools',
  addOptions: () => ({ onRefused: () => undefined }),
  priority: 1000, // before those that delete
  addProseMirrorPlugins() {
    return [
      objectKeys(),
      objectPicks(),
      pastedObjects(this.editor),
      objectDrag(this.editor, this.options.onRefused),
      picturesBehind(),
      chosenObjectTold(),
    ]
  },
})
