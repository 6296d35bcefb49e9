// A titled group of ribbon controls, with an optional launcher for more options.

import type { ReactNode } from 'react'
import { trAs } from '../../i18n'
import { Icon } from '../icons/Icon'
import { optionsName, optionsOf, stop } from './Btn'

interface GroupProps {
  title: string
  en?: string
  children?: ReactNode
  onMore?: () => void
}

export function Group({ title, en, children, onMore }: GroupProps) {
  const name = trAs(title, en)
  return (
    <div className="rb-group" role="group" aria-label={name} data-ar={title} data-en={en}>
      <div className="rb-group-body">{children}</div>
      <div className="rb-group-title">
        <span>{name}</span>
        {onMore && (
          <button
            type="button"
            className="rb-launcher"
            aria-label={optionsName(title, en)}
            title={optionsName(title, en)}
            data-ar={optionsOf(title)}
            onMouseDown={stop}
            onClick={onMore}
          >
            <Icon name="launcher" size={11} />
          </button>
        )}
      </div>
    </div>
  )
}
