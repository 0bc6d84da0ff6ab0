// Names in several scripts and with accents, because sorting, searching and initials must cope with them.

export const firstNames =
  `Ada Ali Amara Ana Andrei Anna Arjun Astrid Aylin Bao Beatriz Björn Bruno Camille Carlos Chidi Chloé Daniel
  Daria Diego Dmitri Elena Élodie Emeka Emil Esra Fatima Felix Freya Gabriel Giulia Grace Hana Hassan Helena Hiro
  Ibrahim Ines Ingrid Isaac Iván Jakub Jamila João Jonas Julia Kai Karim Katarina Kofi Lara Leila Leo Liam Lina Luca
  Łukasz Magnus Maja Marco María Marta Mateo Maya Mehmet Mei Milan Mina Nadia Nils Nina Noah Noor Olga Oliver Omar
  Öykü Paolo Petra Priya Rafael Rania Renée Rosa Ruben Sakura Samir Sara Selin Sofia Søren Stefan Tariq Tereza Théo
  Thomas Uma Valentina Victor Wei Yara Yusuf Zainab Zoë Анна Дмитрий Ольга Сергей`.split(/\s+/);

/**
 * Split at any run of whitespace, so the line breaks and indentation vanish, but a surname of two
 * words would become two entries. Garcia and García, like Novak and Novák, differ only in an
 * accent: a search that ignores accents finds both, an exact comparison keeps them apart.
 */
export const lastNames =
  `Abara Adeyemi Ahmed Åkerman Almeida Andersen Bauer Becker Berg Bianchi Brown Castro Çelik Chen Cohen Costa Dahl
  Demir Dubois Eriksson Evans Fischer Fontaine Garcia García Gomez Haddad Hansen Hoffmann Horvat Hughes Ito Ivanova
  Jansen Jensen Johansson Kaya Keller Khan Kim Kowalska Kumar Lambert Larsen Lee Lopez Lund Mancini Martin Mensah
  Meyer Moreau Müller Nakamura Ndiaye Nguyen Nielsen Novak Novák Oduya Okafor Olsen Park Patel Pereira Petrov Popescu
  Quinn Ricci Rossi Ruiz Saito Santos Sato Schmidt Schulz Silva Singh Smith Sousa Suzuki Svensson Tanaka Taylor Torres
  Tran Vargas Vogel Wagner Walker Wang Weber Wilson Wójcik Wright Yamamoto Yilmaz Young Zhang Zimmermann Иванов
  Кузнецова Смирнова`.split(/\s+/);

export const workspaceNames = ['Harbour Collective', 'Northwind Community', 'Open Gardens', 'City Riders'];

/**
 * Split at each bar together with the whitespace after it, so names may contain spaces. A line has
 * to end with a bar before it wraps; otherwise the line break would end up inside a name. Team 1,
 * Team 2 and Team 10 tell numeric sorting from plain text order, which puts Team 10 before Team 2.
 * Überland and Étudiants come after Z when sorted by character code.
 */
export const subgroupNames =
  `Events|Welcome team|Moderators|Translators|Design|Newsletter|Partners|Volunteers|Research|Support|Team 1|Team 2|Team 10|
  Beginners|Workshops|Finance|Press|Photography|Music|Sports|Kitchen|Technology|Alumni|Mentors|Youth|Überland|Étudiants|
  Regional|Archive|Ideas`.split(/\|\s*/);

/**
 * Wrapped lines need their closing bar here too. Some entries, such as Photography and Music, are
 * also subgroup names, so a name alone doesn't tell a chat from a subgroup.
 */
export const chatTopics =
  `General|Announcements|Meetups|Help desk|Introductions|Off topic|Job board|Housing|Flea market|Book club|Running|Cycling|
  Languages|Photography|Cooking|Board games|Film nights|Travel|Parents|Music|Gardening|Repairs|Study hall|Startups|
  Weekend trips|Feedback|Newcomers|Planning|Volunteers|Lost and found`.split(/\|\s*/);

/** Added to the titles of groups with the same topic. */
export const districts = 'North|Riverside|Old Town|East End|Hillside|Docklands|Westfield|South Bank'.split(
  '|',
);

/**
 * The typographic apostrophe and the emoji are outside ASCII, and the emoji counts as two in a
 * string's `length`.
 */
export const invitationNotes = [
  'Welcome! Please join us for the spring programme.',
  'You asked for access at the last meetup.',
  'Here is your place in the moderators’ workspace 🙂',
];

export const avatarColors = ['#8B5DFF', '#66e0c7', '#ff8a65', '#4fc3f7', '#ffd54f', '#ef5da8'];
export const avatarIcons = ['rocket', 'star', 'globe', 'heart', 'bolt'];

/**
 * Split at the bare bar, without trimming, so the list must stay on one line. The order counts:
 * the first forum gets all twelve topics, the others only the first four, General to
 * Introductions.
 */
export const topicNames =
  `General|Announcements|Questions|Introductions|Photos|Next meetup|Rides|Lost and found|Ideas|Jobs|Music|Books`.split(
    '|',
  );
