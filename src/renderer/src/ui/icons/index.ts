// The icon table. A new icon is one line in the file of its kind.

import { COMMON } from './common'
import { DATA } from './data'
import type { IconEntry } from './draw'
import { OBJECTS } from './objects'
import { TEXT } from './text'

const TABLE = { ...COMMON, ...TEXT, ...OBJECTS, ...DATA }

export type IconName = keyof typeof TABLE
export const ICONS: Readonly<Record<IconName, IconEntry>> = TABLE
