/*
 * Bakes one large JPEG sample six times in the page while a 4 ms timer notes each gap between
 * ticks above 30 ms. The logged start, end and stall times are for a person to read; nothing is
 * asserted.
 */
import { test } from 'vitest'
import { openSourcePage } from './page'
test('t', async () => {
  const s = await openSourcePage()
  console.log(await s.page.evaluate(`(async()=>{
    const P = await import('/src/renderer/src/pictures/index.ts'); const L = await import('/tests/drawing/looksPage.ts')
    const src = L.samplePicture(4000,3000,'image/jpeg'); const log=[]; let last=performance.now(), t0=last
    setInterval(()=>{const n=performance.now(); if(n-last>30) log.push('stall '+Math.round(n-last)+'@'+Math.round(n-t0)); last=n},4)
    for (let i=0;i<6;i++) { log.push('start@'+Math.round(performance.now()-t0)); await P.bakePicture({src:src+'',width:600,height:450,fx:'{"brightness":20,"shadow":"outer"}'}); log.push('end@'+Math.round(performance.now()-t0)) }
    return log.join(', ') })()`))
  await s.close()
}, 300000)
