// Every control of the word processor.

import { testEveryControl } from './everyControl'
import { WORD } from './word'

testEveryControl(WORD)
