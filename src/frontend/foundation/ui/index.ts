/** The design system of the page. */
import './base.css';

export { classNames } from './classNames';

export { acceptTyped } from './controls/acceptTyped';
export { Button, type ButtonProps } from './controls/Button';
export { ButtonGrid, leadInto } from './controls/ButtonGrid';
export { Checkbox, type CheckboxProps } from './controls/Checkbox';
export { FieldInput, type FieldInputProps } from './controls/FieldInput';
export { IconButton, type IconButtonProps } from './controls/IconButton';
export { joinRings, joinTypedRings } from './controls/joinedLetters';
export { PasswordInput, type PasswordInputProps } from './controls/PasswordInput';
export { Radio, RadioGroup, type RadioGroupProps, type RadioOption } from './controls/RadioGroup';
export { SearchBar, type SearchBarProps } from './controls/SearchBar';
export { type Segment, SegmentedControl, type SegmentedControlProps } from './controls/SegmentedControl';
export { Select, type SelectOption, type SelectProps } from './controls/Select';
export { Slider, type SliderProps } from './controls/Slider';
export { type TabDescription, Tabs, type TabsProps } from './controls/Tabs';
export { TextArea, type TextAreaProps } from './controls/TextArea';
export { Toggle, type ToggleProps } from './controls/Toggle';

export { ConfirmDialog, type ConfirmDialogProps } from './dialogs/ConfirmDialog';
export { Dialog, type DialogProps, type FormProps, submitOnEnter } from './dialogs/Dialog';
export { PasswordPromptDialog, type PasswordPromptDialogProps } from './dialogs/PasswordPromptDialog';
export { useHold } from './dialogs/useHold';

export { ExternalLink } from './ExternalLink';
export { keyStops, LIST_ROW, TEXT_FIELD } from './focus/keyStops';
export { guardRestingPointer } from './focus/restingPointer';
export {
  findReturnPath,
  focusAfterDialog,
  focusFirst,
  returnFocus,
  returnFocusOnClose,
} from './focus/returnPath';
export { firstResult, focusRow, leaveBackwards, reachResults, rowListProps, rowStepOf } from './focus/rows';
export { isSlip, leaveText } from './focus/textInUse';
export { useFocusSuccession } from './focus/useFocusSuccession';
export { useFocusWhen } from './focus/useFocusWhen';
export { asGone, Gap, isGone, keepOrder, showOutcome, useSteadyList } from './focus/useSteadyList';
export { guardVanishedField } from './focus/vanishedField';
export { Awaited } from './frames/Awaited';
export { EmptyState, type EmptyStateProps } from './frames/EmptyState';
export { LoadMoreButton, type LoadMoreButtonProps } from './frames/LoadMoreButton';
export { MemberRow, type MemberRowProps } from './frames/MemberRow';
export {
  SettingsCard,
  type SettingsCardProps,
  SettingsRow,
  type SettingsRowProps,
  SwitchRow,
  type SwitchRowProps,
} from './frames/Settings';
export { Skeleton, type SkeletonProps, SkeletonRows, type SkeletonRowsProps } from './frames/Skeleton';

export { Badge, type BadgeProps } from './layout/Badge';
export { Container, type ContainerProps } from './layout/Container';
export { FittedName } from './layout/FittedName';
export { HoverCard, type HoverCardProps } from './layout/HoverCard';
export { NameBar } from './layout/NameBar';
export { Separator, type SeparatorProps } from './layout/Separator';
export { SpokenText } from './layout/SpokenText';
export { Stack, type StackProps } from './layout/Stack';
export {
  BlackGlass,
  GradientSurface,
  type GradientSurfaceProps,
  GreyGlass,
  SubmergedGlassSurface,
  type SurfaceProps,
  WhiteGlass,
} from './layout/surfaces';
export { Text, type TextProps } from './layout/Text';

export { BasicMenu, type BasicMenuProps } from './menus/BasicMenu';
export { ContextMenu, type ContextMenuProps } from './menus/ContextMenu';
export { default as menuStyles } from './menus/menu.module.css';
export {
  type BasicMenuItem,
  containedEvents,
  MENU_EDGE_CLEARANCE_PX,
  menuLayerClass,
} from './menus/menuItems';
export { OverflowMenu, type OverflowMenuProps } from './menus/OverflowMenu';
export { type OpenMenuEntry, registerOpenMenu, unregisterOpenMenu } from './menus/openMenu';
export { useSteadyEntries } from './menus/useSteadyEntries';

export { Alert, type AlertProps } from './notices/Alert';
export { Snackbar, type SnackbarProps } from './notices/Snackbar';
export type { Severity } from './notices/severity';
export {
  ToastContext,
  type ToastOptions,
  ToastProvider,
  type Toasts,
  type ToastVariant,
} from './notices/ToastProvider';

export { DialogLayer } from './overlays/DialogLayer';
export { Drawer, type DrawerProps } from './overlays/Drawer';
export { isCovered, onceUncovered, onDialogs } from './overlays/dialogCover';
export { ModalDialog, type ModalDialogProps } from './overlays/ModalDialog';
export { Popover, type PopoverProps } from './overlays/Popover';
export { Tooltip, TooltipHost, type TooltipProps } from './overlays/Tooltip';

export { PickerDialog, type PickerDialogProps } from './picker/PickerDialog';
export type { ItemAction, ItemKey } from './picker/pickerItems';
export { TwoColumnPicker, type TwoColumnPickerProps } from './picker/TwoColumnPicker';
export { FullPageLoader, FullPageSpinner } from './progress/FullPageLoader';
export { type LazyScreen, lazyScreen } from './progress/lazyScreen';
export { ProgressBar, type ProgressBarProps } from './progress/ProgressBar';
export { Spinner, type SpinnerProps } from './progress/Spinner';
export { Chip } from './tags/Chip';
export { RoleTag, type RoleTagProps, type RoleTagVariant, roleTagLabels } from './tags/RoleTag';
export { TagPicker, type TagPickerProps } from './tags/TagPicker';
export { type TagPickerOption, tagTintForName } from './tags/tagOptions';
export { useEscape } from './useEscape';
export { PersistentView, type PersistentViewProps, usePersistentViewActive } from './views/PersistentView';
export { PAGE_CONTAINER_ID, useIsNarrowerThan } from './views/useIsNarrowerThan';
export {
  type ResizablePanelBinding,
  type ResizablePanelOptions,
  useResizablePanel,
} from './views/useResizablePanel';
