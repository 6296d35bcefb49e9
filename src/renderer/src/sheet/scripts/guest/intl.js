// Runs inside the interpreter, which has no Intl: numbers, dates and the order of texts are asked of the host.

;ask => {
  /** As in the language itself, `new` may be left out. */
  const maker = methodsOf =>
    function make(locales, options) {
      return methodsOf(locales, options)
    }

  const numberText = (value, locales, options) => ask('formatNumber', String(Number(value)), locales, options)
  const dateText = (part, date, locales, options) => ask('formatDate', part, Number(date), locales, options)
  const compare = (a, b, locales, options) => ask('compareTexts', String(a), String(b), locales, options)

  Number.prototype.toLocaleString = function (locales, options) {
    return numberText(this, locales, options)
  }
  String.prototype.localeCompare = function (other, locales, options) {
    return compare(this, other, locales, options)
  }
  for (const part of ['toLocaleString', 'toLocaleDateString', 'toLocaleTimeString']) {
    Date.prototype[part] = function (locales, options) {
      return dateText(part, this, locales, options)
    }
  }

  return {
    NumberFormat: maker((...how) => ({ format: value => numberText(value, ...how) })),
    DateTimeFormat: maker((...how) => ({ format: (date = Date.now()) => dateText('format', date, ...how) })),
    Collator: maker((...how) => ({ compare: (a, b) => compare(a, b, ...how) })),
  }
}
