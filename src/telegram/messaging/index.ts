// Messages on their way out: sent, edited and forwarded once, with the saved drafts kept in step.

export { MessagingService } from './messaging-service';
