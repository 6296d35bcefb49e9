/*
 * Runs LinkedServices against a host in memory that notes each address asked for and answers with
 * whatever the test supplies. The first test moves a fake clock to see when a base is asked for
 * again, the others feed in quotes with parts left out. Both compare the noted addresses at the
 * end, which shows what was fetched and what was refused before any request.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { LinkedServices } from './services'

/**
 * The answer is made anew at each fetch, so a test can change it between calls; a null body makes
 * the fetch itself give null.
 */
function servicesOf(answer: () => unknown) {
  const asked: string[] = []
  const services = new LinkedServices({
    dataServices: async () => ({ rates: 'http://rates/', quotes: 'http://quotes' }),
    async fetchText(address) {
      asked.push(address)
      const body = answer()
      return body ? { ok: true, status: 200, type: '', text: JSON.stringify(body) } : null
    },
  })
  return { services, asked }
}

afterEach(() => vi.useRealTimers())

test('pairs of one base share a request for ten minutes, unless it failed', async () => {
  vi.useFakeTimers()
  let rates: unknown = null
  const { services, asked } = servicesOf(() => rates)
  await expect(services.fetchCurrency('USD/JOD')).rejects.toThrow('لم نجد')
  // 86,460 seconds are one day and one minute, hence 00:01 on 2 January 1970.
  rates = { result: 'success', rates: { JOD: 0.709 }, time_last_update_unix: 86_460 }
  for (const record of await Promise.all(
    ['usd/jod', 'USDJOD', ' usd - jod'].map(text => services.fetchCurrency(text)),
  )) {
    expect(record).toMatchObject({ key: 'USD/JOD', fields: { price: 0.709, lastTrade: '1970-01-02 00:01' } })
  }
  await expect(services.fetchCurrency('USD/XXX')).rejects.toThrow('لم نجد')
  await expect(services.fetchCurrency('USDJODX')).rejects.toThrow('اكتب')
  // The failed request and one more: the three spellings and USD/XXX share the second, and USDJODX
  // is refused before any request.
  expect(asked).toEqual(Array(2).fill('http://rates/v6/latest/USD'))
  vi.advanceTimersByTime(600_000)
  await services.fetchCurrency('USD JOD')
  expect(asked).toHaveLength(3)
})

// In the last row chartPreviousClose wins over previousClose: 11 - 9 = 2, and 2 / 9 gives
// 0.222222.
test.each([
  [{}, { change: 0, changePercent: 0, dayHigh: 11, lastTrade: '', name: '^GSPC' }],
  [{ previousClose: 0 }, { change: 11, changePercent: 0 }],
  [
    { chartPreviousClose: 9, previousClose: 1, shortName: 'S' },
    { change: 2, changePercent: 0.222222, name: 'S' },
  ],
])('a quote of %j', async (meta, fields) => {
  const { services, asked } = servicesOf(() => ({
    chart: { result: [{ meta: { regularMarketPrice: 11, ...meta } }] },
  }))
  expect((await services.fetchStock(' ^gspc ')).fields).toMatchObject(fields)
  await expect(services.fetchStock('A B')).rejects.toThrow('اكتب')
  expect(asked).toEqual(['http://quotes/v8/finance/chart/%5EGSPC?range=5d&interval=1d'])
})
