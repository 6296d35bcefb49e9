// The galleries and menu parts that several tabs of the ribbon hold.

export { ChoiceDrop, closing, type DropProps, MenuDrop, MenuItem, SwatchDrop } from './drops'
export { LayoutPicker } from './LayoutPicker'
export { FILLS, ShapePicker } from './ShapePicker'
export { ThemeCard } from './ThemeCard'
