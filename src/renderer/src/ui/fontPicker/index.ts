// The font box of every app's ribbon. Apart from the other controls: the font catalogue comes with it.

export { FontPicker } from './FontPicker'
