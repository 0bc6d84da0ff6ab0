/*
 * Chooses the feedback wording once, at load, by release channel; both variants keep the same keys
 * so that readers need not know which one they got.
 */
import { isProductionChannel } from '../../foundation/config';

export const feedbackTexts = isProductionChannel
  ? {
      pill: 'Feedback',
      pillName: 'Send feedback',
      heading: 'Share feedback',
      description: 'Send feedback about Zulvo',
      thanks: 'It helps us make Zulvo better.',
    }
  : {
      pill: 'Beta feedback',
      pillName: 'Send beta feedback',
      heading: 'Share beta feedback',
      description: 'Send feedback about the Zulvo beta',
      thanks: 'It helps us make Zulvo better during the beta.',
    };
