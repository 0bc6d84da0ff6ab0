/** What the restless user has aimed at, and whether the program's requests name the same. */
import type { SandboxApp } from '../launch';
import type { RecordedRequest } from '../telegram/telegram';

export interface Aim {
  /** The name of the control. */
  name: string;
  /** The message on whose row the control is. */
  messageId: number | null;
}

/** A dialog may still speak of what was pressed this many presses ago. */
const REMEMBERED_AIMS = 30;

/** Requests that act on messages, and the controls that may lead to them. */
const MESSAGE_REQUESTS: Record<string, RegExp> = {
  deleteMessages: /delete/i,
  pinChatMessage: /pin/i,
  unpinChatMessage: /pin/i,
  forwardMessages: /forward|send/i,
  addMessageReaction: /\p{Emoji_Presentation}|❤|react/u,
  removeMessageReaction: /\p{Emoji_Presentation}|❤|react/u,
  setPollAnswer: /./,
  getCallbackQueryAnswer: /./,
};

export class Aims {
  private readonly aims: Aim[] = [];
  private requestsSeen = 0;

  add(aim: Aim): void {
    this.aims.push(aim);
  }

  /** Describes the requests since the last call that act on a message, or in a way, that nobody aimed at. */
  missed({ telegram }: SandboxApp): string[] {
    const requests = telegram.requests();
    const recent = requests.slice(this.requestsSeen);
    this.requestsSeen = requests.length;
    this.aims.splice(0, this.aims.length - REMEMBERED_AIMS);
    return recent.flatMap((request) => {
      const control = MESSAGE_REQUESTS[request._];
      if (!control) return [];
      const isPressed = this.aims.some(({ name }) => control.test(name));
      const isNamed = messagesOf(request).every((id) => this.aims.some(({ messageId }) => messageId === id));
      return isPressed && isNamed ? [] : [`Nobody aimed at ${JSON.stringify(request)}`];
    });
  }
}

const messagesOf = ({ message_id, message_ids }: RecordedRequest) =>
  (message_ids ?? [message_id]) as number[];
