// The order of texts in lists: that of Arabic dictionaries, in which every form of alef has the same place. Latin words
// follow. It is one language for everybody, so that a document has the same order and the same results everywhere.

export const textOrder = (options?: Intl.CollatorOptions) => new Intl.Collator('ar', options).compare
