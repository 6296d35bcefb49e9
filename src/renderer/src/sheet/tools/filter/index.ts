// The AutoFilter: its commands, the menu of a column, and the custom filter's dialog.

export { CUSTOM_FILTER } from './CustomFilterDialog'
export {
  CLEAR_ALL_FILTERS,
  FILTER_BRIDGE,
  FILTER_KEY,
  FILTER_MENU_KEY,
  FILTERS,
  filterButtons,
  filterByValueEntry,
} from './commands'
export { withCondition } from './conditions'
export { FILTER_MENU } from './FilterMenu'
export { keepHidden } from './keeping'
