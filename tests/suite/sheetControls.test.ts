// Every control of the spreadsheet.

import { testEveryControl } from './everyControl'
import { SHEET } from './sheet'

testEveryControl(SHEET)
