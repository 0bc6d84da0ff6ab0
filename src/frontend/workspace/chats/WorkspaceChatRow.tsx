/*
 * Renders one workspace chat as a card in one of two forms: a dimmed, locked one when the viewer
 * has no access, or a full one that opens the information panel. The menu is built from the role
 * rules and appears on both, so a chat can be removed without being a member of it. Classifying
 * and removing are separate async actions; their errors share one alert that takes the place of
 * the preview line, and a running removal covers the whole card.
 */
import { memo } from 'react';
import { getChatActionRules } from '../../../shared/roles';
import { AvatarTelegram } from '../../foundation/avatars';
import { Delete, Info, Lock, MinusCircleIcon } from '../../foundation/icons';
import { announce, useAsyncAction } from '../../foundation/kit';
import {
  useDraftAttachments,
  useSelectedWorkspaceStore,
  useUserStore,
  useWorkspaceSnapshotStore,
} from '../../foundation/stores';
import {
  Badge,
  type BasicMenuItem,
  classNames,
  FittedName,
  RoleTag,
  roleTagLabels,
} from '../../foundation/ui';
import { draftOrLastMessagePreview } from '../../telegram/content';
import { useTelegramAction } from '../../telegram/dialogs';
import { ListDate } from '../../telegram/media';
import { detachChatFromSubgroup, offboardOrganizationChats } from '../../workspace-kit/client';
import { BusyCardOverlay, Card, CardMenu } from '../common';
import styles from './chats.module.css';
import { type ChatClassification, type OrgChatPageItem, toOrgChatCardModel } from './orgChatItems';
import { classifyChat } from './orgChatService';

interface WorkspaceChatRowProps {
  orgId: string;
  item: OrgChatPageItem;
  /** Whether the card is in a subgroup's list, from which the chat can be detached. */
  offersDetach: boolean;
  onOpenInfo(item: OrgChatPageItem): void;
}

/**
 * Gives both the order of the menu's choices and the set of types that are shown with a tag of
 * their own.
 */
const CLASSIFICATIONS = ['internal', 'external'] as const;

/**
 * Gathers the viewer's roles and who added the chat, from three stores and the item, and leaves
 * the decision to the shared rules.
 */
function useChatRules(
  orgId: string,
  { subgroupId, onboardedByUserId, subgroupAddedByUserId }: OrgChatPageItem,
) {
  const workspaceRole = useSelectedWorkspaceStore((state) => state.myRole);
  const actorUserId = useUserStore((state) => state.user_id);
  // The snapshot may belong to another workspace than this card. Its subgroup roles count only if
  // the ids match; otherwise the viewer has no subgroup role here.
  const subgroupRole = useWorkspaceSnapshotStore(({ snapshot }) =>
    subgroupId && snapshot?.organizationId === orgId ? snapshot.subgroupRoles[subgroupId] : null,
  );
  return getChatActionRules({
    workspaceRole,
    subgroupRole,
    actorUserId,
    onboardedByUserId,
    subgroupAddedByUserId,
    hasCurrentSubgroup: subgroupId !== null,
  });
}

/** The card of one workspace chat, with the actions that the viewer's role allows. */
export const WorkspaceChatRow = memo(function WorkspaceChatRow({
  orgId,
  item,
  offersDetach,
  onOpenInfo,
}: WorkspaceChatRowProps) {
  const { chat, hasAccess, telegramRole } = toOrgChatCardModel(item);
  const { chatId, subgroupId } = item;
  const rules = useChatRules(orgId, item);
  const preview = draftOrLastMessagePreview(chat, useDraftAttachments(chat.id));
  const classify = useAsyncAction((type: ChatClassification) => classifyChat(orgId, chatId, type), {
    done: 'Classification changed',
    describeError: 'Could not update classification. Try again.',
  });
  // Detaching and offboarding run through this one action, so they share the busy overlay and the
  // error. Each passes a function, not a promise, so the request is sent only when the action
  // runs; the announcement waits for it to succeed.
  const removal = useTelegramAction(
    (send: () => Promise<unknown>) => send().then(() => announce('Chat removed')),
    {
      failed: chat.title,
      describeError: () => 'Could not remove the chat. Try again.',
    },
  );

  const menuItems: BasicMenuItem[] = [];
  if (hasAccess) menuItems.push({ label: 'Info', icon: <Info />, onClick: () => onOpenInfo(item) });
  // Both conditions matter: the list must be a subgroup's own, and the chat must still have a
  // subgroup to be detached from.
  if (offersDetach && subgroupId && rules.canRemoveFromCurrentSubgroup) {
    menuItems.push({
      label: 'Detach from subgroup',
      icon: <MinusCircleIcon />,
      onClick: () => removal.run(() => detachChatFromSubgroup(orgId, subgroupId, chatId)),
    });
  }
  if (rules.canOffboardFromWorkspace) {
    // The separator needs an entry above it: on a locked card without a detach entry the list is
    // still empty, so none is drawn.
    menuItems.push({
      label: 'Remove from workspace',
      icon: <Delete />,
      destructive: true,
      separatorBefore: menuItems.length > 0,
      onClick: () => removal.run(() => offboardOrganizationChats(orgId, [chatId])),
    });
  }
  const menu = <CardMenu menuItems={menuItems} />;
  // If both actions have failed, the classification error is the one shown.
  const error = classify.error ?? removal.error;
  const alert = error && (
    <p role="alert" className={classNames(styles.line, styles.error)} title={error}>
      {error}
    </p>
  );

  // The locked card has no click handler and no Info entry, since there is nothing the viewer
  // could open.
  if (!hasAccess) {
    const title = chat.title || 'Locked';
    return (
      <BusyCardOverlay label="Removing..." isWaitingForServer={removal.busy}>
        <Card label={title} dimmed>
          <span className={styles.lock}>
            <Lock size={30} />
          </span>
          <div className={styles.body}>
            <h3 className={classNames(styles.line, styles.title)}>{title}</h3>
            {alert || (
              <p className={classNames(styles.line, styles.preview)}>You are not part of this chat.</p>
            )}
          </div>
          {menu}
        </Card>
      </BusyCardOverlay>
    );
  }

  // A missing type counts as external. A type outside the known two leaves `knownType` undefined:
  // viewers who may change it see "Set classification", and others see no tag.
  const type = item.groupChatType ?? 'external';
  const knownType = CLASSIFICATIONS.find((known) => known === type);
  // In the classification menu, the current type has no click handler, so choosing it again sends
  // nothing. All choices are disabled while a change is under way.
  return (
    <BusyCardOverlay label="Removing..." isWaitingForServer={removal.busy}>
      <Card label={chat.title} onClick={() => onOpenInfo(item)}>
        <AvatarTelegram chat={chat} size={64} />
        <div className={styles.body}>
          <h3 className={classNames(styles.line, styles.title)}>
            <FittedName name={chat.title} />
          </h3>
          <div className={styles.row}>
            <RoleTag variant={`telegram-${telegramRole ?? 'member'}`} />
            {rules.canUpdateType ? (
              <CardMenu
                ariaLabel="Chat classification"
                className={styles.classification}
                icon={
                  knownType ? (
                    <RoleTag showCaret variant={knownType} />
                  ) : (
                    <RoleTag showCaret variant="request-access" label="Set classification" />
                  )
                }
                menuItems={CLASSIFICATIONS.map((choice) => ({
                  label: roleTagLabels[choice],
                  disabled: classify.busy,
                  onClick: choice === type ? undefined : () => classify.run(choice),
                }))}
              />
            ) : (
              knownType && <RoleTag variant={knownType} />
            )}
          </div>
          <div className={styles.row}>
            {alert || (
              <p className={classNames(styles.line, styles.preview)}>
                {preview.isDraft && <span className={styles.draft}>Draft: </span>}
                {preview.text}
              </p>
            )}
          </div>
        </div>
        <div className={styles.side}>
          <span className={styles.time}>
            {chat.last_message && <ListDate date={chat.last_message.date} />}
          </span>
          {menu}
          <span className={styles.count}>
            {Boolean(item.unreadCount) && <Badge size="sm">{item.unreadCount}</Badge>}
          </span>
        </div>
      </Card>
    </BusyCardOverlay>
  );
});
