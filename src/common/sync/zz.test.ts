/*
 * Prints how many milliseconds it takes to write, encode, split, decode and apply large binary
 * values; it expects nothing of the results.
 */
import { test } from 'vitest'
import * as Y from 'yjs'
import { splitUpdate, PIECE_BYTES } from '/work/main/src/common/sync'
test('t', () => {
  const MIB=1024*1024
  const time=(n:string,f:()=>any)=>{const t=performance.now();const r=f();console.log(n,Math.round(performance.now()-t));return r}
  const d = new Y.Doc()
  time('set65',()=>d.getMap('m').set('f', new Uint8Array(65*MIB)))
  const u = time('enc',()=>Y.encodeStateAsUpdate(d))
  // One value is one struct, so this update comes back whole despite the limit of 8 MiB.
  time('split',()=>[...splitUpdate(u,PIECE_BYTES)])
  const e = new Y.Doc()
  // With a listener Yjs encodes an update after the transaction, so `set20` includes that.
  e.on('update',()=>{})
  time('set20',()=>e.transact(()=>{for(let i=0;i<20;i++) e.getMap('m').set(''+i, new Uint8Array(MIB).fill(i))}))
  const v = time('enc',()=>Y.encodeStateAsUpdate(e))
  const p=time('split',()=>[...splitUpdate(v,PIECE_BYTES)])
  time('decode',()=>Y.decodeUpdate(v))
  const g = new Y.Doc()
  time('apply',()=>{for(const x of p) Y.applyUpdate(g,x)})
})
