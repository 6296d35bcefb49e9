// An icon of the program's one family.

import { ICONS, type IconName } from './index'

interface IconProps {
  name: IconName
  size?: number // px; 20 shows the drawing at its own size
  className?: string
}

export function Icon({ name, size = 20, className }: IconProps) {
  const [tone, main, rest, mirror] = ICONS[name]
  const classes = ['icon', `tone-${tone}`, mirror, className].filter(Boolean).join(' ')
  return (
    <svg className={classes} width={size} height={size} viewBox="0 0 20 20" aria-hidden="true">
      <path className="icon-main" d={main} />
      {rest && <path d={rest} />}
    </svg>
  )
}
