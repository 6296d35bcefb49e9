// All that is changed in Yjs, and what reaches into it. Every entry that opens documents, the page's or a worker's,
// imports this first, and so does what relies on it: then all of it holds wherever Yjs runs in a window.
//
// Each of these replaces a part of Yjs: read them before an upgrade.
import './changedCells'
import './changedLooks'
import './droppedMaps'
import './gridEntries'
import './longStrings'
import './rewrittenKeys'
import './shortTexts'

export { hashOf, isCommon, writeCommon, writeCommonAnew } from './commonItems'
export { PlaceIndex } from './gridEntries'
export { overruled, type Parted, parted } from './overruled'
export { PreparedMap, placedIn, writtenSince } from './preparedMap'
