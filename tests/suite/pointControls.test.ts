// Every control of the presentation editor.

import { testEveryControl } from './everyControl'
import { POINT } from './point'

testEveryControl(POINT)
