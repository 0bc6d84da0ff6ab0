/*
 * Shows menus, a tooltip, a pop-over, a dialog, toasts and a snackbar, each on a sample screen
 * with something to press. Open or closed is React state in most samples, while the toasts are
 * sent through `ToastContext` to the provider around the page. `popups` pairs the components with
 * the steps that open them, so one component can serve several pictures. The steps look for the
 * labels and texts written here, which makes those part of the contract.
 */
import { useContext, useState } from 'react';
import {
  Add,
  Close,
  Copy,
  Delete,
  Edit,
  Folder,
  Info,
  Notification,
  Pin,
  Settings,
} from '../../../src/frontend/foundation/icons';
import {
  BasicMenu,
  type BasicMenuItem,
  Button,
  Checkbox,
  ContextMenu,
  FieldInput,
  GradientSurface,
  IconButton,
  ModalDialog,
  OverflowMenu,
  Popover,
  Select,
  Snackbar,
  Stack,
  Text,
  ToastContext,
  Tooltip,
} from '../../../src/frontend/foundation/ui';
import type { CatalogueEntry } from '../entry';
import { SampleScreen } from '../SampleScreen';

/**
 * Three samples share this list, which covers a sub-menu, separators, a disabled item, a
 * description and a destructive item. The items have no `onClick`, so choosing one does nothing to
 * the sample's own state. "Add to folder" is also the target of a step in `popups`.
 */
const chatMenu: BasicMenuItem[] = [
  { label: 'Mark as read', icon: <Info size={18} /> },
  { label: 'Pin to top', icon: <Pin size={18} /> },
  {
    label: 'Add to folder',
    icon: <Folder size={18} />,
    children: [
      { label: 'Work' },
      { label: 'Volunteers' },
      { label: 'New folder', icon: <Add size={18} />, separatorBefore: true },
    ],
  },
  { label: 'Mute', icon: <Notification size={18} />, disabled: true },
  {
    label: 'Clear history',
    description: 'For you alone, on all your devices',
    icon: <Edit size={18} />,
    separatorBefore: true,
  },
  { label: 'Leave group', icon: <Delete size={18} />, destructive: true },
];

/**
 * The button shows an icon and no text, so `ariaLabel` is what the step "Workspace settings"
 * finds.
 */
function Menu() {
  return (
    <SampleScreen>
      <BasicMenu icon={<Settings size={20} />} menuItems={chatMenu} ariaLabel="Workspace settings" />
    </SampleScreen>
  );
}

/**
 * Starts open, so its entry needs no steps. The menu gets a fixed point in place of an icon to
 * press. When it reports that it closed, `setShown` receives false and unmounts it, and the button
 * mounts a new one.
 */
function AnchoredMenu() {
  const [isShown, setShown] = useState(true);
  return (
    <SampleScreen>
      <Button size="sm" variant="secondary" onClick={() => setShown(true)}>
        Show again
      </Button>
      {isShown && <BasicMenu menuItems={chatMenu} anchorPoint={{ x: 320, y: 260 }} onOpenChange={setShown} />}
    </SampleScreen>
  );
}

/**
 * The emoji differ from one another, so each can be the key of its button.
 */
function QuickReactions() {
  return (
    <Stack direction="row" spacing="xs" style={{ padding: '8px 10px 2px', fontSize: 20 }}>
      {['👍', '❤️', '🎉', '👀'].map((reaction) => (
        <button key={reaction} type="button" aria-label={`React with ${reaction}`}>
          {reaction}
        </button>
      ))}
    </Stack>
  );
}

/**
 * The text of the inner button is the target of the `rightPress` step.
 */
function RightClick() {
  return (
    <SampleScreen>
      <ContextMenu menuItems={chatMenu} header={<QuickReactions />}>
        <button type="button">Right-click here</button>
      </ContextMenu>
    </SampleScreen>
  );
}

/**
 * Serves two entries: `tooltip` hovers over "Operations", while `popover` presses "Filter" and
 * then "Period". The select sits inside the pop-over, so that order matters. `choice` is kept out
 * here, so the chosen period outlasts the closing of the pop-over.
 */
function FloatingParts() {
  const [choice, setChoice] = useState('week');
  return (
    <SampleScreen>
      <Tooltip content="2 operations running" side="bottom">
        <IconButton aria-label="Operations">
          <Info />
        </IconButton>
      </Tooltip>
      <Popover
        label="Filter"
        align="end"
        trigger={
          <Button size="sm" variant="secondary">
            Filter
          </Button>
        }
      >
        <Stack spacing="lg">
          <Text variant="body-small" weight="medium">
            Active within
          </Text>
          <Select
            aria-label="Period"
            value={choice}
            onChange={setChoice}
            options={[
              { value: 'day', label: 'The last day' },
              { value: 'week', label: 'The last week' },
              { value: 'month', label: 'The last month' },
            ]}
          />
        </Stack>
      </Popover>
    </SampleScreen>
  );
}

/**
 * The body of the dialog, which leaves opening and closing to `Dialog`. Cancel and "Start over"
 * both call `onClose`. "Create subgroup" just shows a warning toast and leaves the dialog open, so
 * a toast can be seen together with a modal.
 */
function CreateGroup({ onClose }: { onClose: () => void }) {
  const [notifies, setNotifies] = useState(true);
  // The context may hold no value, and the `?.` below then turns the click into nothing instead of
  // an error.
  const toasts = useContext(ToastContext);
  return (
    <GradientSurface variant="purple" style={{ width: 460, padding: 24 }}>
      <Stack spacing="2xl">
        <Stack spacing="xs">
          <Stack direction="row" align="center" justify="space-between">
            <Text variant="h3">New subgroup</Text>
            <OverflowMenu
              ariaLabel="Subgroup options"
              menuItems={[
                { label: 'Copy settings', icon: <Copy size={18} /> },
                { label: 'Start over', icon: <Close size={18} />, onClick: onClose },
              ]}
            />
          </Stack>
          <Text variant="body-small" color="secondary">
            Its members see the chats of the subgroup and nothing else of the workspace.
          </Text>
        </Stack>
        <FieldInput fullWidth label="Name" placeholder="For example Logistics" />
        <Checkbox checked={notifies} onChange={setNotifies} label="Notify the people I add" />
        <Stack direction="row" justify="end" spacing="lg">
          <Button variant="secondary" onClick={onClose}>
            Cancel
          </Button>
          <Button onClick={() => toasts?.show({ title: 'Give the subgroup a name', variant: 'warning' })}>
            Create subgroup
          </Button>
        </Stack>
      </Stack>
    </GradientSurface>
  );
}

/**
 * The menu item and the button lead to the same state, so the dialog can be tried after a menu has
 * closed as well as from a plain button. Their texts differ, so the step "New subgroup" means the
 * button and not the item.
 */
function Dialog() {
  const [isOpen, setOpen] = useState(false);
  // Used by the dialog itself and by the controls within it, so each way out ends in the same
  // state.
  const close = () => setOpen(false);
  return (
    <SampleScreen>
      <BasicMenu
        icon={<Add size={20} />}
        ariaLabel="Add"
        menuItems={[{ label: 'Subgroup from a menu', onClick: () => setOpen(true) }]}
      />
      <Button size="sm" onClick={() => setOpen(true)}>
        New subgroup
      </Button>
      <ModalDialog isOpen={isOpen} onClose={close} title="New subgroup" description="Name and notification">
        <CreateGroup onClose={close} />
      </ModalDialog>
    </SampleScreen>
  );
}

function Toasts() {
  const toasts = useContext(ToastContext);
  // One press adds four toasts in this order: a success, a warning with body and action, an error,
  // and one that names no variant and so shows the default. They live in the `ToastProvider`,
  // which main.tsx keys by address, so they are gone when another entry opens.
  const showAll = () => {
    toasts?.show({ title: '42 members added', variant: 'success', duration: 0 });
    toasts?.show({
      title: '3 people were left out',
      body: 'Their privacy settings do not let you add them. You can send them an invite link.',
      variant: 'warning',
      duration: 0,
      action: { label: 'Show', onClick: () => {} },
    });
    toasts?.show({ title: 'The workspace could not be reached', variant: 'error', duration: 0 });
    toasts?.show({ title: 'A new version is ready', duration: 0 });
  };
  return (
    <SampleScreen>
      <Button size="sm" onClick={showAll}>
        Show toasts
      </Button>
    </SampleScreen>
  );
}

/**
 * Unlike the toasts, this message belongs to the component that shows it: `isOpen` is local state,
 * and `onClose` sets it back to false.
 */
function PassingMessage() {
  const [isOpen, setOpen] = useState(false);
  return (
    <SampleScreen>
      <Button size="sm" onClick={() => setOpen(true)}>
        Copy link
      </Button>
      <Snackbar isOpen={isOpen} onClose={() => setOpen(false)} severity="success" duration={0}>
        Link copied
      </Snackbar>
    </SampleScreen>
  );
}

/**
 * The steps run in order, and a later one may need what an earlier one opened: "Add to folder" can
 * be pressed once the menu is open. No type ties a step to a label, so the compiler does not
 * notice when a label is renamed and its step is not.
 */
export const popups: CatalogueEntry[] = [
  {
    id: 'menu',
    title: 'Menu with a sub-menu',
    Content: Menu,
    isWindow: true,
    steps: [
      ['press', 'Workspace settings'],
      ['press', 'Add to folder'],
    ],
  },
  { id: 'anchored-menu', title: 'Menu at a point', Content: AnchoredMenu, isWindow: true },
  {
    id: 'context-menu',
    title: 'Context menu of an element',
    Content: RightClick,
    isWindow: true,
    steps: [['rightPress', 'Right-click here']],
  },
  {
    id: 'popover',
    title: 'Pop-over with a select',
    Content: FloatingParts,
    isWindow: true,
    steps: [
      ['press', 'Filter'],
      ['press', 'Period'],
    ],
  },
  {
    id: 'tooltip',
    title: 'Tooltip',
    Content: FloatingParts,
    isWindow: true,
    steps: [['hover', 'Operations']],
  },
  { id: 'dialog', title: 'Dialog', Content: Dialog, isWindow: true, steps: [['press', 'New subgroup']] },
  {
    id: 'dialog-menu',
    title: 'Menu in a dialog',
    Content: Dialog,
    isWindow: true,
    steps: [
      ['press', 'New subgroup'],
      ['press', 'Subgroup options'],
    ],
  },
  { id: 'toasts', title: 'Toasts', Content: Toasts, isWindow: true, steps: [['press', 'Show toasts']] },
  {
    id: 'snackbar',
    title: 'Passing message',
    Content: PassingMessage,
    isWindow: true,
    steps: [['press', 'Copy link']],
  },
];
