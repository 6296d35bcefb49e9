// The Manual hyphenation dialog: a word in its syllables, and a button between each two.

import type { Editor } from '@tiptap/core'
import { Fragment, useLayoutEffect, useState } from 'react'
import { tr, trWith } from '../../../i18n'
import { Modal } from '../../../ui'
import { HyphenWalk } from './hyphenWalk'

interface HyphenDialogProps {
  editor: Editor
  caps: boolean
  onClose: () => void
}

export function HyphenDialog({ editor, caps, onClose }: HyphenDialogProps) {
  // The initializer function builds the walk once; passing `new HyphenWalk(...)` directly would
  // build another on each render.
  const [walk] = useState(() => new HyphenWalk(editor, caps))
  const [index, setIndex] = useState(0)
  // What `follow` returns becomes the effect's cleanup. The callback takes the index from React's
  // updater, since the effect does not run again when the index changes and would otherwise keep
  // an old one.
  useLayoutEffect(() => walk.follow(() => setIndex(shown => walk.next(shown))), [walk])
  const candidate = walk.candidates[index]
  const skip = () => setIndex(walk.next(index + 1))

  // There is no candidate past the end of the list or when the list is empty, and both cases end
  // in this message.
  if (!candidate)
    return (
      <Modal title="الواصلة اليدوية" onClose={onClose}>
        <p>{tr('انتهت الكلمات الإنجليزية في المستند. العربية لا تُقسم بواصلة، كما في Word.')}</p>
      </Modal>
    )
  // `before` is the word up to this syllable. For the parts "hy", "phen" and "ate" it is "", "hy"
  // and "hyphen": the empty one gets no button, and the others give the offsets 2 and 6.
  const syllables = candidate.parts.map((part, i) => ({ part, before: candidate.parts.slice(0, i).join('') }))
  const skipButton = (
    <button type="button" className="btn" onClick={skip}>
      {tr('تخطي')}
    </button>
  )
  return (
    <Modal title="الواصلة اليدوية" actions={skipButton} onClose={onClose}>
      <p>
        {trWith(
          'انقر بين المقطعين حيث تريد أن تنقسم الكلمة عند آخر السطر ({0} من {1}).',
          index + 1,
          walk.candidates.length,
        )}
      </p>
      <p className="hyphen-word" dir="ltr">
        {syllables.map(({ part, before }, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the next word takes the buttons over, and the focus with them
          <Fragment key={i}>
            {before && (
              <button
                type="button"
                className="btn"
                aria-label={trWith('قسمة بعد {0}', before)}
                onClick={() => {
                  // The length of `before` is the place of the break within the word. The dialog
                  // then moves on, so a word gets at most one hyphen per visit.
                  walk.hyphenate(candidate, before.length)
                  skip()
                }}
              >
                -
              </button>
            )}
            <span>{part}</span>
          </Fragment>
        ))}
      </p>
    </Modal>
  )
}
