// How slides and their objects move and sound. The player in ../stage/player puts it on a screen.

export * from './animatedLook'
export * from './effects'
export { playGroup } from './group'
export { asSeen } from './morph'
export type { Playing } from './moves'
export type { EffectOption } from './options'
export { forPointsOf, homeOf, pointGroups, pointWords, withPoints } from './points'
export { SOUNDS } from './soundList'
export { isSoundFile, playSound, renderSound, soundWav } from './sounds'
export * from './steps'
export * from './transitionList'
export { playTransition } from './transitions'
