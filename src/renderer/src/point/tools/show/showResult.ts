// A custom show that others have changed while its dialog was open.

import { dialogResult } from '../../../../../common/bothChanges'
import type { CustomShow } from '../../model'

const apart = ({ slides, ...custom }: CustomShow) => ({ ...custom, slides: slides.map(id => ({ id })) })

/** What the dialog has made of `seen`, and what others have made of it since: slide by slide. */
export function showResult(seen: CustomShow, made: CustomShow, now: CustomShow): CustomShow {
  const { slides, ...custom } = dialogResult(apart(seen), apart(made), apart(now))
  return { ...custom, slides: slides.map(({ id }) => id) }
}
