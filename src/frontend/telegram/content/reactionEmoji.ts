/** What can be a reaction, exactly as Telegram writes it: without variation selectors. */
export const ALLOWED_REACTION_EMOJI: readonly string[] = [
  '👍 👎 ❤ 🔥 🥰 👏 😁 🤔 🤯 😱 🤬 😢 🎉 🤩 🤮 💩 🙏 👌 🕊 🤡 🥱 🥴 😍 🐳',
  '❤‍🔥 🌚 🌭 💯 🤣 ⚡ 🍌 🏆 💔 🤨 😐 🍓 🍾 💋 🖕 😈 😴 😭 🤓 👻 👨‍💻 👀 🎃 🙈',
  '😇 😨 🤝 ✍ 🤗 🫡 🎅 🎄 ☃ 💅 🤪 🗿 🆒 💘 🙉 🦄 😘 💊 🙊 😎 👾 🤷 😡',
].flatMap((line) => line.split(' '));

/** Offered until Telegram has reported which reactions a chat allows. */
export const DEFAULT_QUICK_REACTIONS: readonly string[] = '👍 ❤ 🔥 👎 👏 😢 🤔'.split(' ');
