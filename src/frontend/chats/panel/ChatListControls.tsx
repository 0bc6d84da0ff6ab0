/*
 * Renders the bar of list controls: a popover that picks the view and the workspace scope, a menu
 * that starts a new group or channel, and a switch for the list density. Apart from whether the
 * popover is open, it keeps no state: the chosen values come in as props and each choice goes
 * straight out through a callback. The scope part shows only while a workspace can be scoped to,
 * and its setters come from the scope controls, which may change several of the options at once.
 */
import { memo, useState } from 'react';
import {
  Archive,
  Bot,
  CaretDown,
  Channel,
  Check,
  Edit,
  GroupChat,
  ListComfortable,
  ListCompact,
  Message,
  Notification,
  OrganizationChats,
  User,
} from '../../foundation/icons';
import { BasicMenu, Checkbox, FittedName, Popover, RadioGroup, SegmentedControl } from '../../foundation/ui';
import type { ListDensity } from '../row';
import styles from './ChatListControls.module.css';
import { CHAT_CATEGORY_LABELS, type ChatCategory } from './categories';
import type { ScopeControls } from './useWorkspaceScope';

/**
 * These values also index the table of texts and create functions in `NewChatDialog`, so a new
 * kind needs an entry there.
 */
export type NewChatKind = 'group' | 'channel';

interface ChatListControlsProps {
  selectedView: ChatCategory;
  /** Whether a folder is shown; then none of the views is marked as selected. */
  folderSelected: boolean;
  /** The shown folder, where the rail does not show which one it is. */
  folderName?: string;
  onViewChange(view: ChatCategory): void;
  scope: ScopeControls;
  density: ListDensity;
  onDensityChange(density: ListDensity): void;
  onCreateChat(kind: NewChatKind): void;
}

const ICON_PX = 18;

/**
 * The order here is the order in the popover. Each key must have an entry in
 * `CHAT_CATEGORY_LABELS`, which supplies the text. `contacts` and `non_contacts` have labels but
 * are not offered here.
 */
const VIEWS = [
  ['all', Message],
  ['direct_messages', User],
  ['group_chats', GroupChat],
  ['channels', Channel],
  ['bots', Bot],
  ['unread', Notification],
  ['archived', Archive],
] as const;

/**
 * The values are those of `Classification`; `all` stands for no narrowing, and the panel then
 * leaves the classification out of its filters.
 */
const CLASSIFICATIONS = [
  { value: 'all', label: 'All' },
  { value: 'internal', label: 'Internal' },
  { value: 'external', label: 'External' },
] as const;

const DENSITIES = [
  { value: 'compact', label: 'Compact', icon: <ListCompact /> },
  { value: 'comfortable', label: 'Comfortable', icon: <ListComfortable /> },
] as const;

/** The controls below the search field. */
export const ChatListControls = memo(function ChatListControls({
  selectedView,
  folderSelected,
  folderName,
  onViewChange,
  scope,
  density,
  onDensityChange,
  onCreateChat,
}: ChatListControlsProps) {
  // The popover is controlled so that choosing a view can close it. The scope options below the
  // views leave it open, so several can be changed in one go.
  const [isMenuOpen, setIsMenuOpen] = useState(false);
  // Both are needed: `workspaceOnly` is a remembered choice that can still be true when no
  // workspace is selected, and then the list is not limited to one.
  const isScoped = scope.workspaceScopeAvailable && scope.workspaceOnly;

  return (
    <div className={styles.controls}>
      <Popover
        label="View"
        align="start"
        className={styles.menu}
        open={isMenuOpen}
        onOpenChange={setIsMenuOpen}
        trigger={
          <button type="button" className={styles.pill} data-scoped={isScoped || undefined}>
            {isScoped && <OrganizationChats size={16} />}
            <FittedName name={folderName ?? CHAT_CATEGORY_LABELS[selectedView]} />
            <CaretDown size={14} />
          </button>
        }
      >
        <h3 className={styles.heading}>View</h3>
        {VIEWS.map(([view, Icon]) => {
          // While a folder is shown, the panel passes `all` as the view. Without the second test,
          // All Chats would then be marked although the list holds only the folder's chats.
          const isChosen = view === selectedView && !folderSelected;
          return (
            <button
              key={view}
              type="button"
              className={styles.view}
              aria-pressed={isChosen}
              onClick={() => {
                onViewChange(view);
                setIsMenuOpen(false);
              }}
            >
              <Icon size={ICON_PX} />
              {CHAT_CATEGORY_LABELS[view]}
              {isChosen && <Check size={16} className={styles.check} />}
            </button>
          );
        })}
        {scope.workspaceScopeAvailable && <ScopeSections scope={scope} />}
      </Popover>

      <BasicMenu
        ariaLabel="Create new chat"
        align="start"
        className={styles.create}
        icon={<Edit />}
        menuItems={[
          { label: 'New Group', icon: <GroupChat />, onClick: () => onCreateChat('group') },
          {
            label: 'New Channel',
            icon: <Channel />,
            onClick: () => onCreateChat('channel'),
          },
        ]}
      />

      <span className={styles.end}>
        <SegmentedControl
          compact
          aria-label="List density"
          options={DENSITIES}
          value={density}
          onChange={onDensityChange}
        />
      </span>
    </div>
  );
});

/**
 * Both checkboxes show what the scope holds and not what was clicked last, because one click can
 * move both: grouping switches on `workspaceOnly`, and switching that off ends the grouping. The
 * classification can be changed only while `workspaceOnly` is on, as it has no effect on the list
 * otherwise; switching the scope off puts it back to `all`.
 */
function ScopeSections({ scope }: { scope: ScopeControls }) {
  return (
    <>
      <section className={styles.section}>
        <h3 className={styles.heading}>Zulvo Scope</h3>
        <Checkbox
          className={styles.choice}
          label="Workspace Only"
          checked={scope.workspaceOnly}
          onChange={scope.setWorkspaceOnly}
        />
        <Checkbox
          className={styles.choice}
          label="Group by Subgroup"
          checked={scope.groupBySubgroup}
          onChange={scope.setGroupBySubgroup}
        />
      </section>
      <section className={styles.section}>
        <h3 className={styles.heading}>Workspace classification</h3>
        <RadioGroup
          aria-label="Workspace classification"
          className={styles.choice}
          orientation="horizontal"
          options={CLASSIFICATIONS}
          value={scope.classification}
          disabled={!scope.workspaceOnly}
          onChange={scope.setClassification}
        />
      </section>
    </>
  );
}
