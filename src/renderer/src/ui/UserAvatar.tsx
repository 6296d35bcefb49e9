// The user's badge: the picture kept on this computer, else the first letter of the name.

import type { AccountUser } from '../../../bridge'
import { usePicture } from '../lib/userPicture'

interface UserAvatarProps {
  user: AccountUser
  large?: boolean
}

export function UserAvatar({ user, large }: UserAvatarProps) {
  const picture = usePicture(user.id)
  const [initial = '?'] = user.name.trim()
  return (
    <span className={large ? 'avatar large' : 'avatar'} translate="no">
      {picture ? <img src={picture} alt="" draggable={false} /> : initial}
    </span>
  )
}
