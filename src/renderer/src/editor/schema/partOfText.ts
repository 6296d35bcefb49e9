/**
 * Marks of places, and numbers and words that are worked out. They are no objects to be picked: where a click or an arrow key
 * had selected one, the next letter would take its place, and nobody sees that a mark is selected.
 */
export const partOfText = { group: 'inline', inline: true, atom: true, selectable: false }
