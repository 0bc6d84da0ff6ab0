/*
 * Catches errors thrown while a message is drawn, logs them and shows `UnsupportedMessage`
 * instead. The failure is tied to the content object it happened with.
 */
import { Component, type ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { logFailure } from '../../foundation/observability';
import { UnsupportedMessage } from '../content';

interface RowBoundaryProps {
  message: Td.message;
  children: ReactNode;
}

interface RowBoundaryState {
  /**
   * The content last seen, compared by reference.
   */
  content?: Td.MessageContent;
  hasFailed: boolean;
}

/** Keeps a message that fails to render from breaking the page. Tries again when the content changes. */
export class RowBoundary extends Component<RowBoundaryProps, RowBoundaryState> {
  override state: RowBoundaryState = { hasFailed: false };

  static getDerivedStateFromProps({ message: { content } }: RowBoundaryProps, state: RowBoundaryState) {
    // React also calls this after an error has set `hasFailed`. Returning null for the same
    // content keeps that flag; resetting it here would draw the failing children again.
    return content === state.content ? null : { content, hasFailed: false };
  }

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown) {
    logFailure('Failed to draw a message:', error);
  }

  override render() {
    const { message, children } = this.props;
    return this.state.hasFailed ? <UnsupportedMessage type={message.content?._} /> : children;
  }
}
