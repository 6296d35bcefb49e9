// What one run of a script may take, and what it is told when that is used up.

/** Rounds of loops and calls of the script's own functions. */
export const LIMIT_STEPS = 20_000_000
export const LIMIT_MS = 15_000
/** The interpreter's whole memory, in bytes. */
export const LIMIT_MEMORY = 256 << 20
/** About 700 calls deep. With much more, the page's own stack overflows before the interpreter notices. */
export const LIMIT_STACK = 128 << 10
/** Characters of a returned value. A longer one stays text, and is cut: no clock could stop the page reading it. */
export const LIMIT_RESULT = 8_000_000

export const FAILURES = {
  noMain: 'يجب أن يحتوي السكربت على الدالة main(workbook).',
  time: 'توقف السكربت: استغرق أكثر من 15 ثانية.',
  steps: 'توقف السكربت: تكرار لا ينتهي.',
  memory: 'توقف السكربت: احتاج إلى ذاكرة أكبر من المسموح بها.',
  stack: 'توقف السكربت: استدعاءات متداخلة أكثر من اللازم.',
  pending: 'توقف السكربت: ينتظر وعدًا (Promise) لن يتحقق.',
} as const
