// The services for exchange rates and stock quotes, and the records that are made of their answers.

import type { FetchedText } from '../../../../bridge'
import { lang, tr } from '../../i18n/words'
import type { LinkedRecord } from '../model/records'

/**
 * Both services are base addresses, with or without a slash at the end, to which paths are added.
 */
export interface ServiceHost {
  dataServices(): Promise<{ rates: string; quotes: string }>
  fetchText(address: string): Promise<FetchedText | null>
}

interface Rates {
  rates: Record<string, unknown>
  /** In seconds since the epoch. */
  updated: unknown
}

const RATES_KEPT_MS = 600_000
/**
 * The separator may be missing, so USDJOD and "usd - jod" both match; the anchors refuse a seventh
 * letter.
 */
const PAIR = /^([a-z]{3})\s*[/\\-]?\s*([a-z]{3})$/i
const TICKER = /^[A-Z\d.^=-]{1,15}$/
const NO_CURRENCY = 'لم نجد هذه العملة.'

/**
 * Number.isFinite converts nothing, so a numeric string counts as missing, while 0 is kept and
 * passes through the ?? fallbacks below.
 */
const numberOf = (value: unknown) => (Number.isFinite(value) ? (value as number) : undefined)
const firstText = (...values: unknown[]) => values.find((value): value is string => typeof value === 'string')
const rounded = (value: number, decimals: number) => Number(value.toFixed(decimals))

/** In UTC, to the minute. */
function timeText(seconds: unknown): string {
  // A missing time becomes NaN and so an invalid date, which must be caught before toISOString, as
  // that would throw a RangeError.
  const time = new Date((numberOf(seconds) ?? Number.NaN) * 1000)
  return Number.isNaN(time.getTime()) ? '' : time.toISOString().slice(0, 16).replace('T', ' ')
}

/** Every fetch fails with a message for the user. */
export class LinkedServices {
  /**
   * Keyed by base currency in capitals. It holds the promise and not its result, so calls made
   * while a request is still running share it too.
   */
  readonly #rates = new Map<string, { since: number; request: Promise<Rates> }>()

  constructor(private readonly host: ServiceHost) {}

  fetchLinked(type: LinkedRecord['type'], text: string): Promise<LinkedRecord> {
    return type === 'stock' ? this.fetchStock(text) : this.fetchCurrency(text)
  }

  async fetchCurrency(text: string): Promise<LinkedRecord> {
    const pair = PAIR.exec(text.trim().toUpperCase())
    if (!pair) throw new Error(tr('اكتب زوج عملات مثل USD/JOD.'))
    const { rates, updated } = await this.ratesFrom(pair[1])
    const price = numberOf(rates[pair[2]])
    // One answer holds the rates of a base for many currencies, so an unknown second code shows
    // only here, after the request; an unknown base fails in ratesFrom.
    if (price === undefined) throw new Error(tr(NO_CURRENCY))
    const names = new Intl.DisplayNames(lang, { type: 'currency' })
    const [from, to] = pair.slice(1).map(code => names.of(code) ?? code)
    // The key is made of codes and not of the translated names, so it does not depend on the
    // language and matches PAIR again.
    const key = `${pair[1]}/${pair[2]}`
    const fields = { price, from, to, name: `${from} / ${to}`, lastTrade: timeText(updated) }
    // The time is that of making the record: with kept rates it can be up to ten minutes later
    // than the request, and lastTrade tells how old the rates are.
    return { type: 'currency', key, name: key, fields, at: Date.now() }
  }

  /** Callers for the same base share one request while it is fresh. */
  ratesFrom(base: string): Promise<Rates> {
    // Age counts from the start of the request, and at exactly 600,000 ms the entry is no longer
    // fresh.
    const known = this.#rates.get(base)
    if (known && Date.now() - known.since < RATES_KEPT_MS) return known.request
    const request = this.#ask('rates', `/v6/latest/${encodeURIComponent(base)}`).then(answer => {
      if (answer?.result !== 'success' || !answer.rates) throw new Error(tr(NO_CURRENCY))
      return { rates: answer.rates, updated: answer.time_last_update_unix }
    })
    this.#rates.set(base, { since: Date.now(), request })
    // A failure is not kept, so the next call asks again. This handler is attached before the
    // caller gets the promise, so the entry is gone by the time the caller sees the error.
    request.catch(() => this.#rates.delete(base))
    return request
  }

  async fetchStock(text: string): Promise<LinkedRecord> {
    const ticker = text.trim().toUpperCase()
    // Tested after trimming and raising to capitals, as the pattern takes no small letters; spaces
    // and slashes are refused before any request.
    if (!TICKER.test(ticker)) throw new Error(tr('اكتب رمز السهم مثل AAPL.'))
    const answer = await this.#ask(
      'quotes',
      `/v8/finance/chart/${encodeURIComponent(ticker)}?range=5d&interval=1d`,
    )
    const meta = answer?.chart?.result?.[0]?.meta
    const price = numberOf(meta?.regularMarketPrice)
    if (price === undefined) throw new Error(tr('لم نجد هذا السهم.'))
    // Without any previous close the price stands in for it, which makes both changes 0.
    const previousClose = numberOf(meta.chartPreviousClose) ?? numberOf(meta.previousClose) ?? price
    // Unlike ??, the || also lets an empty name give way to the ticker.
    const name = firstText(meta.longName, meta.shortName) || ticker
    // Each field gets a value even when the quote lacks it, so a stock record has all its keys.
    // The percentage is a fraction, and 0 where the previous close is 0, since dividing by it
    // would give no finite number.
    const fields = {
      price,
      change: rounded(price - previousClose, 4),
      changePercent: previousClose ? rounded((price - previousClose) / previousClose, 6) : 0,
      previousClose,
      dayHigh: numberOf(meta.regularMarketDayHigh) ?? price,
      dayLow: numberOf(meta.regularMarketDayLow) ?? price,
      yearHigh: numberOf(meta.fiftyTwoWeekHigh) ?? price,
      yearLow: numberOf(meta.fiftyTwoWeekLow) ?? price,
      volume: numberOf(meta.regularMarketVolume) ?? 0,
      currency: firstText(meta.currency) ?? '',
      exchange: firstText(meta.fullExchangeName, meta.exchangeName) ?? '',
      name,
      ticker,
      lastTrade: timeText(meta.regularMarketTime),
    }
    return { type: 'stock', key: ticker, name, fields, at: Date.now() }
  }

  /** Null for an answer that is no success. */
  async #ask(service: 'rates' | 'quotes', path: string): Promise<any> {
    // The paths begin with a slash, so one at the end of the base address is dropped to avoid a
    // double one.
    const address = (await this.host.dataServices())[service].replace(/\/$/, '')
    const answer = await this.host.fetchText(address + path)
    // Callers read the null through ?. and turn it into their own message that nothing was found.
    return answer?.ok ? JSON.parse(answer.text) : null
  }
}
