// One step that sets attributes of many blocks. A step for each would copy a long table thousands of times.
import { type Attrs, Fragment, type Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { type Mappable, Step, StepResult } from '@tiptap/pm/transform'

export type AttrsChange = readonly [pos: number, attrs: Attrs]

class AttrsStep extends Step {
  /** `changes` are in the order of the document. */
  constructor(readonly changes: readonly AttrsChange[]) {
    super()
  }

  apply(doc: PmNode): StepResult {
    const { changes } = this
    let next = 0
    const changed = (parent: PmNode, start: number): Fragment => {
      const children: PmNode[] = []
      parent.forEach((child, offset) => {
        const pos = start + offset
        const own = changes[next]?.[0] === pos ? changes[next++][1] : null
        const holdsMore = changes[next]?.[0] < pos + child.nodeSize && !child.isLeaf
        const content = holdsMore ? changed(child, pos + 1) : child.content
        if (own) children.push(child.type.create({ ...child.attrs, ...own }, content, child.marks))
        else children.push(holdsMore ? child.copy(content) : child)
      })
      return Fragment.fromArray(children)
    }
    const content = changed(doc, 0)
    return next < changes.length
      ? StepResult.fail('No block at that position')
      : StepResult.ok(doc.copy(content))
  }

  invert(doc: PmNode): Step {
    return new AttrsStep(this.changes.map(([pos]) => [pos, doc.nodeAt(pos)!.attrs]))
  }

  map(mapping: Mappable): Step {
    return new AttrsStep(
      this.changes.flatMap(([pos, attrs]): AttrsChange[] => {
        const moved = mapping.mapResult(pos, 1)
        return moved.deletedAfter ? [] : [[moved.pos, attrs]]
      }),
    )
  }

  toJSON() {
    return { stepType: 'attrs', changes: this.changes }
  }
}

const isSame = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b)

/** Lays each block's patch over its attributes; blocks that have them already stay the same objects. */
export function setAttrs<Block extends { node: PmNode; pos: number }>(
  tr: Transaction,
  blocks: readonly Block[],
  patchOf: (block: Block) => Attrs,
): void {
  // Equal patches are one, so that the blocks can share their attributes.
  const patches = new Map<string, Attrs>()
  const changes = blocks.flatMap((block): AttrsChange[] => {
    const own = patchOf(block)
    const key = JSON.stringify(own)
    const patch = patches.get(key) ?? own
    patches.set(key, patch)
    const isNew = Object.keys(patch).some(name => !isSame(block.node.attrs[name], patch[name]))
    return isNew ? [[block.pos, patch]] : []
  })
  if (changes.length) tr.step(new AttrsStep(changes.sort(([a], [b]) => a - b)))
}
