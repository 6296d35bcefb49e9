// Transitions and animations in the editor: their commands, tabs, pane, badges and previews.
export { AnimationPane } from './AnimationPane'
export { ANIMATION_PAINTER, animationCommands } from './animationCommands'
export { ANIMATIONS_RIBBON_TAB } from './animationsTab'
export { SecondsInput } from './controls'
export { OrderBadges } from './OrderBadges'
export { PREVIEW } from './previews'
export { transitionCommands } from './transitionCommands'
export { TRANSITIONS_RIBBON_TAB } from './transitionsTab'
