// The colours that every menu of text colours offers.

export const TEXT_COLORS = [
  '#000000',
  '#ffffff',
  '#434343',
  '#7f7f7f',
  '#c00000',
  '#e03e2d',
  '#f59e0b',
  '#16a34a',
  '#0f6e6e',
  '#2563eb',
  '#1f3a5f',
  '#7c3aed',
  '#be185d',
] as const
