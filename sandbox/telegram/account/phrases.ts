/** Texts of messages: short and long, in several languages, with links, names and emoji. */
export const phrases = [
  'Good morning!',
  'Is anybody at the venue already?',
  'I will be ten minutes late, please start without me.',
  'Thanks a lot 🙏',
  'Ha, exactly what I thought.',
  'Can somebody send me the address again?',
  'The new flyer is ready. Please have a look before it goes to print this evening, small mistakes included.',
  'See you on Friday 👋',
  'Who takes the minutes this time?',
  'I have two spare tickets for Saturday, write me if you want one.',
  'Here is the plan for the weekend:\n1. Meet at the station at nine\n2. Walk along the river\n3. Lunch at the mill\n4. Back by six',
  'No problem at all.',
  'Does the projector work again?',
  'Everything is at https://handbook.sandbox.invalid/start, the rest we decide on the spot.',
  'Question for the organisers: may we bring dogs?',
  '+1',
  'Please do not forget to water the plants in the back room. The big one by the window needs twice as much as the others, and the small ones on the shelf must not get any direct sun, or we will have the same story as last summer.',
  'Kann jemand den Schlüssel mitbringen?',
  'Quelqu’un a des nouvelles de l’équipe de Lyon ?',
  'Завтра в семь, как обычно.',
  'Teşekkürler, çok güzel olmuş!',
  '今晚见。',
  'מתי נפגשים?',
  'That was the best evening in a long time 😄🎉',
  'Sorry, wrong group.',
  '#announcement The doors open at six.',
  'Write to help@sandbox.invalid if the form does not work.',
  'I am on my way.',
  'Yes',
  'No',
  'Maybe next time.',
  'Let us vote on it.',
];

/**
 * The three empty entries are weights, not leftovers: they let a share of the photos go without a
 * caption. `albumPhoto` draws from this list for the first photo of an album, so the list must not
 * become empty, and a changed length can alter the captions that a seed yields.
 */
export const captions = [
  '',
  '',
  '',
  'From yesterday',
  'What do you think?',
  'The view from up there 😍',
  'For the newsletter',
];
/**
 * Names without an extension, which a user of the list has to add if one is needed. Spaces, an
 * umlaut and Cyrillic letters are included, so code that handles them must not assume ASCII.
 */
export const fileNames = ['Minutes', 'Budget 2026', 'Übersicht', 'Floor plan', 'Список гостей'];
/**
 * Titles alone; the performers are a list of their own.
 */
export const songTitles = ['Harbour Lights', 'Two Left Shoes', 'Sunday Rain', 'Letters Home'];
export const bands = ['The Lanterns', 'Nordlys', 'Café Central', 'Paper Boats'];
/**
 * Pairs of a question and its answers. The number of options varies from two to four, so an index
 * valid for one poll may be out of range for another: "No cake for me" is option 3 of the second,
 * but the last poll ends at 1.
 */
export const pollQuestions: [question: string, options: string[]][] = [
  ['When shall we meet?', ['Friday evening', 'Saturday morning', 'Sunday']],
  ['Which cake?', ['Apple', 'Chocolate', 'Both', 'No cake for me']],
  ['Shall we keep the old name?', ['Yes', 'No']],
];
/**
 * Names only, without coordinates.
 */
export const placeNames = ['Old Mill', 'Harbour Café', 'Town Library', 'Platform 4'];

/** Answers that fit almost any message. */
export const answers = [
  'Good to hear from you!',
  'Sounds good to me 👍',
  'Let me think about it, I will tell you tonight.',
  'Really? Tell me more.',
  'Thanks, noted.',
  'Ha! 😄',
  'Can we talk about that on Friday?',
];
