// Small previews of a picture, each under a look that can be chosen.

import { tr } from '../../../i18n'
import { type PictureLook, showLook } from '../../../pictures'
import './pictures.css'

/**
 * The look is both what the preview shows and what onPick receives. The label is also the React
 * key, so it must be unique within one list.
 */
export interface Thumb {
  label: string
  look: PictureLook
  checked?: boolean
}

interface ThumbsProps {
  src: string
  items: readonly Thumb[]
  large?: boolean
  onPick: (look: PictureLook) => void
}

export function Thumbs({ src, items, large, onPick }: ThumbsProps) {
  return (
    <div className={large ? 'picture-thumbs large' : 'picture-thumbs'}>
      {items.map(({ label, look, checked }) => (
        <button
          key={label}
          type="button"
          title={tr(label)}
          aria-label={tr(label)}
          aria-current={checked || undefined}
          data-ar={label}
          onClick={() => onPick(look)}
        >
          <span>
            <img
              ref={picture => {
                // The look is handed over as JSON in `fx`. This callback is a new function on each
                // render, so React calls it again each time and the preview follows a changed
                // look. React also calls it with null when it detaches, hence the test.
                if (picture) showLook(picture, { fx: JSON.stringify(look) })
              }}
              src={src}
              alt=""
              decoding="async"
            />
          </span>
        </button>
      ))}
    </div>
  )
}
