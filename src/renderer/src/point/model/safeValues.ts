// Values that go into styles and into the addresses of pictures and players. None of them can name a place on the network.

import { matching } from '../../../../common/cleaning'

export const color = matching(/^(#[0-9a-f]{3,8}|[a-z]{3,24}|(rgb|hsl)a?\([\d\s.,%/-]{5,60}\))$/i)
export const fontList = matching(/^[\p{L}\p{M}\p{N} ,'"._+&@-]{1,300}$/u)
export const embedded = matching(/^data:/)
