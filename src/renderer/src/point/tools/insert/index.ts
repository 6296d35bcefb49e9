// Inserting text, shapes, links, fields and slides.
export { insertCommands } from './commands'
export { InsertSlidesGroup, InsertTextGroup, LinksGroup, SymbolsGroup } from './groups'
export { LINK_KEY } from './links'
export { insertSlides } from './newSlides'
