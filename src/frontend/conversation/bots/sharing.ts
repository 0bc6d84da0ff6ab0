import type * as Td from 'tdlib-types';
import { invokeGetMe } from '../../telegram/data';

export type ShareKind = 'phone' | 'location';

/** Without a timeout, the browser waits forever if it has no location source. */
const POSITION_TIMEOUT_MS = 15_000;

/** The content of the message that responds to a bot's request. */
export const SHARED_CONTENT: Record<ShareKind, () => Promise<Td.InputMessageContent$Input>> = {
  async phone() {
    const { id, phone_number, first_name, last_name } = await invokeGetMe();
    return {
      _: 'inputMessageContact',
      contact: { _: 'contact', phone_number, first_name, last_name, vcard: '', user_id: id },
    };
  },

  async location() {
    const { coords } = await new Promise<GeolocationPosition>((resolve, reject) =>
      navigator.geolocation.getCurrentPosition(resolve, reject, { timeout: POSITION_TIMEOUT_MS }),
    );
    const { latitude, longitude, accuracy } = coords;
    return {
      _: 'inputMessageLocation',
      location: { _: 'location', latitude, longitude, horizontal_accuracy: accuracy || 0 },
      live_period: 0,
      heading: 0,
      proximity_alert_radius: 0,
    };
  },
};
