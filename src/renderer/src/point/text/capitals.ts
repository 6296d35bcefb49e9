// Words that a file shows in capitals, large or small, and keeps as they were written.

const STYLES: Readonly<Record<string, string>> = {
  small: 'font-variant-caps: small-caps',
  all: 'text-transform: uppercase',
}

export const capitalsStyle = (kind: string): string => STYLES[kind]
