/** A text as a pattern finds it. Patterns with the flag "u" allow a backslash before none but these. */
export const literal = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&')
