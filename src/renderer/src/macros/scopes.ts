// What the two places of a macro are called: in a choice, and in the list.

const DOCUMENTS = {
  all: { choice: 'كل المستندات على هذا الجهاز', name: 'كل المستندات' },
  doc: { choice: 'هذا المستند (ينتقل معه إلى أجهزتك الأخرى)', name: 'هذا المستند' },
}

const PRESENTATIONS = {
  all: { choice: 'كل العروض التقديمية على هذا الجهاز', name: 'كل العروض التقديمية' },
  doc: { choice: 'هذا العرض التقديمي (ينتقل معه إلى أجهزتك الأخرى)', name: 'هذا العرض التقديمي' },
}

/** Only the slide editor has a storage key of its own. */
export const scopeWords = (storageKey: string | undefined) => (storageKey ? PRESENTATIONS : DOCUMENTS)
