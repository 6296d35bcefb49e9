// Adding, removing and laying out slides, and their sections.

export { followingLayout, NEW_SLIDE_KEY, slideCommands } from './commands'
export { sectionName, sectionStarts } from './sections'
