// What every screen is made of. `npx vite` and then /controls.html shows all of it; showcase/Showcase.tsx is the example.
// Styles come with the page's entry; the classes that screens lay out with stand in styles/*.css.

export { Boundary } from './Boundary'
export { CommentRemark } from './CommentRemark'
export {
  type DialogField,
  DialogProvider,
  type Dialogs,
  type FieldPick,
  type FieldWatch,
  IS_GONE,
  selectOnce,
  untouched,
  useAskedClose,
  useDialogs,
  WAS_DELETED,
  YES_NO,
} from './dialogs'
export { FloatingMenu } from './FloatingMenu'
export { Frame, setFramesAside } from './Frame'
export { FullscreenBar } from './FullscreenBar'
export * from './fields'
export { arrowKeys, holdsWords, keepTabInside, tabKeys } from './focus'
export { GalleryView } from './GalleryView'
export { gridKeys } from './gridKeys'
export { IconButton } from './IconButton'
export type { IconName } from './icons'
export { Icon } from './icons/Icon'
export { LanguageSwitch } from './LanguageSwitch'
export { Logo, setWindowIcon } from './Logo'
export { LongList, Near } from './LongList'
export { closePopovers, useGivingUp, usePopoverLayer } from './layers'
export { Modal, type ModalProps } from './Modal'
export { PaneHead } from './PaneHead'
export { PickButton } from './PickButton'
export { QuickAccess, type QuickItem, UndoSteps } from './QuickAccess'
export { startRegionKeys } from './regions'
export { Btn, type BtnProps, ControlsOff, stop } from './ribbon/Btn'
export { type Choice, ChoiceMenu, type ChoiceValue } from './ribbon/ChoiceMenu'
export { ColorMenu, Swatches } from './ribbon/ColorMenu'
export { CommandMenu, type MenuCommand, type MenuRow } from './ribbon/CommandMenu'
export { FontsIcon } from './ribbon/FontsIcon'
export { Group } from './ribbon/Group'
export { MoreColors } from './ribbon/MoreColors'
export { PenIcon } from './ribbon/PenIcon'
export { Popover, placeUnder } from './ribbon/Popover'
export { RibbonPanel } from './ribbon/RibbonPanel'
export { Spin } from './ribbon/Spin'
export { Split } from './ribbon/Split'
export { Swatch, SwatchGrid } from './ribbon/SwatchGrid'
export { TablePicker } from './ribbon/TablePicker'
export { TabStrip } from './ribbon/TabStrip'
export { TEXT_COLORS } from './ribbon/textColors'
export { UndoGroup } from './ribbon/UndoGroup'
export { useChosenInView } from './ribbon/useChosenInView'
export { PrintMarking, SensitivityBadge, SensitivityMenu } from './sensitivity'
export { copyShownWords } from './shownWords'
export { type ShowToast, type ToastAction, useToast } from './toast'
export { UpdateNotice } from './UpdateNotice'
export { UserAvatar } from './UserAvatar'
export { useNearSight } from './useNearSight'
export { VirtualList, type VirtualListHandle } from './VirtualList'
export { useWindowChrome, WindowDragStrip } from './windowChrome'
