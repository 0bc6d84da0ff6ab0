/*
 * Connects the state and actions of one user's profile to the panel that draws it, and adds the
 * private chat, the question before blocking and the shared media. State flows down from
 * useUserProfile as props, and the panel's callbacks come back here. Optional callbacks are
 * withheld to hide controls that don't apply, such as blocking oneself or editing a bot as a
 * contact.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { fullName } from '../../foundation/format';
import { useScopeGuard } from '../../foundation/kit';
import { always, openChat } from '../../foundation/routes';
import { useUserStore } from '../../foundation/stores';
import { ConfirmDialog } from '../../foundation/ui';
import { useFailureReport } from '../../telegram/content';
import { openPrivateChat } from '../../telegram/data';
import { SharedMediaSection } from '../panel';
import { UserProfilePanel } from './UserProfilePanel';
import { useUserProfile } from './useUserProfile';

interface UserProfileContainerProps {
  user: Td.user;
  /** Called when "Message" has opened the private chat, to close anything else that covers it. */
  onMessageClick?: () => void;
  /** Closes the surrounding dialog; also called after "Message", and after the contact was deleted. */
  onClose?: () => void;
}

const BLOCK_QUESTIONS = {
  Block: 'They will not be able to send you messages.',
  Unblock: 'They will be able to send you messages again.',
};

/**
 * A user's profile. It has its own surface and scrolling, so it can be placed directly into a `ModalDialog`.
 */
export function UserProfileContainer(props: UserProfileContainerProps) {
  // The key remounts the profile when the id changes, as useUserProfile requires. Without it, a
  // mute, a block or an open question from user 1 would show up on user 2.
  return <UserProfile key={props.user.id} {...props} />;
}

function UserProfile({ user: given, onMessageClick, onClose }: UserProfileContainerProps) {
  const profile = useUserProfile(given);
  const { user, chatId } = profile;
  const guard = useScopeGuard(user.id);
  const report = useFailureReport();
  const isSelf = useUserStore((state) => state.user?.id === user.id);
  // The word is also the key into BLOCK_QUESTIONS, the start of the title and the confirm label;
  // null means that no dialog is open.
  const [question, setQuestion] = useState<keyof typeof BLOCK_QUESTIONS | null>(null);
  const name = fullName(user) || 'User';

  // Uses the private chat directly if its id is known, and otherwise asks for it first. Both paths
  // end in closeAround, which closes nothing unless the chat was opened; a failed request becomes
  // a toast and the profile stays.
  function sendMessage() {
    const closeAround = (isOpened: boolean) => {
      if (!isOpened) return;
      onClose?.();
      onMessageClick?.();
    };
    if (chatId !== null) return closeAround(openChat(chatId, always));
    openPrivateChat(user.id).then(
      closeAround,
      report('Error creating/getting private chat:', `Couldn't open a chat with ${name}`),
    );
  }

  // The check is obtained when the deletion starts but evaluated after it succeeded, so a late
  // answer closes nothing once the guard says that this user is no longer shown.
  function deleteContact() {
    const isStillShown = guard.begin();
    profile.deleteContact(() => isStillShown() && onClose?.());
  }

  return (
    <>
      <UserProfilePanel
        user={user}
        bio={profile.bio}
        isUserBlocked={profile.isBlocked}
        notificationsEnabled={!profile.isMuted}
        onToggleNotifications={(enabled) => profile.setMuted(!enabled)}
        onToggleBlocked={isSelf ? undefined : () => setQuestion(profile.isBlocked ? 'Unblock' : 'Block')}
        onEditContact={isSelf || user.type?._ === 'userTypeBot' ? undefined : profile.saveContact}
        onDeleteContact={!isSelf && user.is_contact ? deleteContact : undefined}
        onSendMessage={sendMessage}
        onClose={onClose}
        media={chatId !== null && <SharedMediaSection chatId={chatId} chatName={name} />}
      />
      {question && (
        <ConfirmDialog
          isOpen
          title={`${question} user`}
          message={
            <>
              {question} <strong>{name}</strong>? {BLOCK_QUESTIONS[question]}
            </>
          }
          confirmLabel={question}
          confirmVariant="primary"
          onClose={() => setQuestion(null)}
          onConfirm={() => {
            // Closes the dialog without waiting for Telegram. The comparison below still sees the
            // old word, since `question` is a constant of this render.
            setQuestion(null);
            profile.setBlocked(question === 'Block');
          }}
        />
      )}
    </>
  );
}
