// A deck's design: theme, look, backgrounds and slide size.
export { designCommands } from './commands'
export { CustomizeGroup, DesignSlidesGroup, ThemesGroup, VariantsGroup } from './groups'
