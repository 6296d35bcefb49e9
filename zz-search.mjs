/*
 * Searches at random for a short series of edits, undos and syncs that leaves two Yjs documents
 * different after a last exchange. Each find lowers the length limit by one, and the shortest is
 * replayed with logging.
 */
import * as Y from 'yjs'
const sync = (a, b) => { Y.applyUpdate(a, Y.encodeStateAsUpdate(b, Y.encodeStateVector(a))); Y.applyUpdate(b, Y.encodeStateAsUpdate(a, Y.encodeStateVector(b))) }
export function run(ops, log) {
  // Yjs orders concurrent inserts by client ID, so fixed IDs let a replay repeat the run.
  const docs = [1, 2].map(id => Object.assign(new Y.Doc(), { clientID: id }))
  const body = docs.map(d => d.getXmlFragment('x'))
  // Made before the first paragraph goes in, so undo can take that away too.
  const um = new Y.UndoManager(body[0], { captureTimeout: 0 })
  const p = new Y.XmlElement('p'); body[0].insert(0, [p]); const t0 = new Y.XmlText(); p.insert(0, [t0]); t0.insert(0, 'abcd')
  for (const [op, who, a, b] of ops) {
    const el = body[who].length ? body[who].get(0) : null
    const t = el && el.length ? el.get(0) : null
    if (op === 'ins' && t) t.insert(a % (t.length + 1), who ? 'Z' : 'X')
    // With four letters, a = 6 and b = 3 delete two letters from index 2, never past the end.
    if (op === 'del' && t && t.length) t.delete(a % t.length, 1 + b % Math.max(1, t.length - a % t.length))
    if (op === 'delp' && el) body[who].delete(0, 1)
    if (op === 'undo') um.undo()
    if (op === 'redo') um.redo()
    if (op === 'sync') sync(docs[0], docs[1])
    if (log) console.log(op.padEnd(5), who, a, body.map(String).join(' | '))
  }
  sync(docs[0], docs[1])
  return String(body[0]) !== String(body[1])
}
const kinds = ['ins', 'ins', 'del', 'delp', 'undo', 'undo', 'redo', 'sync', 'sync']
let best = null
let seed = 11; const rnd = n => (seed = seed * 48271 % 2147483647) % n
const until = Date.now() + 150000
let n = 0
while (Date.now() < until) { n++
  const len = best ? best.length - 1 : 16
  if (len < 3) break
  const ops = Array.from({ length: 3 + rnd(len - 2) }, () => { const k = kinds[rnd(9)]; return [k, k === 'ins' || k === 'del' ? rnd(2) : 0, rnd(7), rnd(4)] })
  if (run(ops)) best = ops
}
console.log(n, JSON.stringify(best)); if (best) run(best, true)
