/** People and chats that the specimens show. */
export interface Person {
  id: number;
  name: string;
  username: string;
  detail: string;
}

export const people: readonly Person[] = [
  ['Marta Okafor', 'Community lead, Lagos'],
  ['Élodie Durand', 'Last seen recently'],
  ['Дмитрий Соколов', 'Online'],
  ['Jun Watanabe', 'Last seen 3 hours ago'],
  ['Ana-Sofía Ribeiro', 'Last seen yesterday'],
  ['Tomasz Wiśniewski', 'Online'],
  ['Νίκος Παπαδάκης', 'Last seen within a week'],
  ['Priya Raman', 'Last seen 20 minutes ago'],
  ['Bot Father & Sons', 'Has a rather long description that does not fit into one line of a narrow column'],
  ['Lukas Brandt', 'Last seen within a month'],
].map(([name = '', detail = ''], index) => ({
  id: 4_100_000 + index * 7919,
  name,
  username: `user${index + 1}`,
  detail,
}));
