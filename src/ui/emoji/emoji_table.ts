/** The emoji to choose from, in groups. */
import SmileysIcon from '@mui/icons-material/EmojiEmotionsOutlined'
import HeartsIcon from '@mui/icons-material/FavoriteBorderRounded'
import TravelIcon from '@mui/icons-material/FlightOutlined'
import ObjectsIcon from '@mui/icons-material/LightbulbOutlined'
import FoodIcon from '@mui/icons-material/LocalPizzaOutlined'
import AnimalsIcon from '@mui/icons-material/PetsOutlined'
import GamesIcon from '@mui/icons-material/SportsEsportsOutlined'
import SymbolsIcon from '@mui/icons-material/TagRounded'
import GesturesIcon from '@mui/icons-material/WavingHandOutlined'
import type { L } from '../../l10n/gen/l'

/**
 * Holds the built-in emoji as a constant table in which a group pairs its list with an icon and
 * the key of its translated name. The lists are written as plain text blocks, which a small helper
 * splits into single emoji while the module loads, so nothing is parsed again later. Groups and
 * emoji keep the order in which they are written here.
 */
interface EmojiGroup {
  readonly key: string
  readonly Icon: typeof SmileysIcon
  /** The key of its name's text. */
  readonly label: Extract<keyof L, `emojiPicker${string}`>
  readonly emoji: readonly string[]
}

const group = (key: string, Icon: typeof SmileysIcon, label: EmojiGroup['label'], emoji: string): EmojiGroup => ({
  key,
  Icon,
  label,
  emoji: emoji.trim().split(/\s+/),
})

/**
 * To add an emoji, put it anywhere in a block with whitespace around it; line breaks have no
 * meaning. Duplicates aren't removed. A new group needs a key that no other group has, and a label
 * that exists among the texts, which the compiler checks.
 */
export const emojiGroups: readonly EmojiGroup[] = [
  group(
    'smileys',
    SmileysIcon,
    'emojiPickerSmileys',
    `
    😀 😃 😄 😁 😆 😅 🤣 😂 🙂 🙃 😉 😊 😇 🥰 😍 🤩 😘 😗 😚 😙 😋 😛 😜 🤪 😝 🤑 🤗 🤭 🤫 🤔
    🤐 🤨 😐 😑 😶 😏 😒 🙄 😬 😮‍💨 🤥 😌 😔 😪 🤤 😴 😷 🤒 🤕 🤢 🤮 🥵 🥶 🥴 😵 🤯 🤠 🥳 😎 🤓
    🧐 😕 😟 🙁 😮 😯 😲 😳 🥺 😦 😧 😨 😰 😥 😢 😭 😱 😖 😣 😞 😓 😩 😫 🥱 😤 😡 😠 🤬 😈 👿
    💀 ☠️ 💩 🤡 👻 👽 🤖 😺 😸 😹 😻 😼 😽 🙀 😿 😾
  `,
  ),
  group(
    'gestures',
    GesturesIcon,
    'emojiPickerGestures',
    `
    👋 🤚 🖐️ ✋ 🖖 👌 🤌 🤏 ✌️ 🤞 🤟 🤘 🤙 👈 👉 👆 🖕 👇 ☝️ 👍 👎 ✊ 👊 🤛 🤜 👏 🙌 👐 🤲 🤝
    🙏 ✍️ 💪 🦾 🧠 👀 👁️ 👅 👄 🫶 🫡 🫠 🫣 🫢
  `,
  ),
  group(
    'hearts',
    HeartsIcon,
    'emojiPickerHearts',
    `
    ❤️ 🧡 💛 💚 💙 💜 🖤 🤍 🤎 💔 ❣️ 💕 💞 💓 💗 💖 💘 💝 💟 ❤️‍🔥 💯 💢 💥 💫 💦 💨 🕳️ 💬 👁️‍🗨️ 🗨️
    🗯️ 💭 💤
  `,
  ),
  group(
    'animals',
    AnimalsIcon,
    'emojiPickerAnimals',
    `
    🐶 🐱 🐭 🐹 🐰 🦊 🐻 🐼 🐨 🐯 🦁 🐮 🐷 🐸 🐵 🙈 🙉 🙊 🐔 🐧 🐦 🐤 🦆 🦅 🦉 🦇 🐺 🐗 🐴 🦄
    🐝 🐛 🦋 🐌 🐞 🐜 🕷️ 🦂 🐢 🐍 🦎 🦖 🦕 🐙 🦑 🦐 🦀 🐡 🐠 🐟 🐬 🐳 🐋 🦈 🐊 🐅 🐆 🦓 🦍 🐘
    🦛 🦏 🐪 🦒 🦘 🐃 🐄 🐎 🐖 🐑 🐐 🦌 🐕 🐈 🐓 🦃 🦚 🦜 🦢 🕊️ 🐇 🦝 🦨 🦡 🦦 🦥 🐁 🐀 🐿️ 🦔
    🌵 🌲 🌳 🌴 🌱 🌿 ☘️ 🍀 🍁 🍂 🍃 🌸 🌹 🌺 🌻 🌼 🌷
  `,
  ),
  group(
    'food',
    FoodIcon,
    'emojiPickerFood',
    `
    🍏 🍎 🍐 🍊 🍋 🍌 🍉 🍇 🍓 🫐 🍈 🍒 🍑 🥭 🍍 🥥 🥝 🍅 🍆 🥑 🥦 🥬 🥒 🌶️ 🌽 🥕 🧄 🧅 🥔 🍠
    🥐 🥯 🍞 🥖 🥨 🧀 🥚 🍳 🧈 🥞 🧇 🥓 🥩 🍗 🍖 🌭 🍔 🍟 🍕 🥪 🌮 🌯 🥗 🍝 🍜 🍲 🍛 🍣 🍱 🥟
    🍤 🍙 🍚 🍘 🍥 🍢 🍡 🍧 🍨 🍦 🥧 🧁 🍰 🎂 🍮 🍭 🍬 🍫 🍿 🍩 🍪 🥛 ☕ 🍵 🧃 🥤 🍺 🍻 🥂 🍷
    🥃 🍸 🍹 🧉 🍾 🧊
  `,
  ),
  group(
    'games',
    GamesIcon,
    'emojiPickerGames',
    `
    🎮 🕹️ 🎯 🎲 🧩 ♟️ 🃏 🎰 🎳 🏆 🥇 🥈 🥉 🏅 🎖️ ⚽ 🏀 🏈 ⚾ 🥎 🎾 🏐 🏉 🥏 🎱 🏓 🏸 🏒 🏑 🥍
    🏏 ⛳ 🏹 🎣 🥊 🥋 🎽 🛹 🛼 ⛸️ 🥌 🎿 ⛷️ 🏂 🏋️ 🤸 ⛹️ 🤺 🏇 🧘 🏄 🏊 🚴 🎪 🎭 🎨 🎬 🎤 🎧 🎼
    🎹 🥁 🎷 🎺 🎸 🎻
  `,
  ),
  group(
    'travel',
    TravelIcon,
    'emojiPickerTravel',
    `
    🚗 🚕 🚙 🚌 🏎️ 🚓 🚑 🚒 🚚 🚜 🏍️ 🛵 🚲 🛴 🚨 🚔 🚍 🚘 🚖 ✈️ 🛫 🛬 🚀 🛸 🚁 ⛵ 🚤 🛳️ ⛴️ 🚢
    ⚓ 🚧 🗺️ 🗿 🗽 🗼 🏰 🏯 🏟️ 🎡 🎢 🎠 ⛲ 🏖️ 🏝️ 🏜️ 🌋 ⛰️ 🏔️ 🗻 🏕️ 🏠 🏡 🏢 🏬 🏭 🏥 🏦 🏨 🌍
    🌎 🌏 🌙 ⭐ 🌟 ✨ ⚡ 🔥 🌈 ☀️ 🌤️ ⛅ 🌧️ ⛈️ 🌩️ ❄️ ☃️ ⛄ 🌊
  `,
  ),
  group(
    'objects',
    ObjectsIcon,
    'emojiPickerObjects',
    `
    ⌚ 📱 💻 ⌨️ 🖥️ 🖨️ 🖱️ 💾 💿 📷 📸 📹 🎥 📞 ☎️ 📺 📻 🎙️ ⏰ ⏳ 📡 🔋 🔌 💡 🔦 🕯️ 💸 💵 💰 💳
    💎 ⚖️ 🔧 🔨 ⚒️ 🛠️ ⛏️ 🔩 ⚙️ 🔫 💣 🔪 🗡️ ⚔️ 🛡️ 🔮 💊 💉 🧬 🔬 🔭 🧹 🧺 🧻 🚽 🛁 🔑 🗝️ 🚪 🛋️
    🛏️ 🎁 🎈 🎉 🎊 🎀 ✉️ 📦 📝 📁 📅 📌 📎 ✂️ 🔒 🔓 🔔 🔕 📣 📢
  `,
  ),
  group(
    'symbols',
    SymbolsIcon,
    'emojiPickerSymbols',
    `
    ✅ ☑️ ✔️ ❌ ❎ ➕ ➖ ➗ ✖️ ❓ ❔ ❕ ❗ ‼️ ⁉️ 💲 ♻️ ⚠️ 🚫 ⛔ 📛 🔞 📵 🆗 🆕 🆒 🆓 🆙 🆘 🔝
    🔜 ▶️ ⏸️ ⏹️ ⏺️ ⏭️ ⏮️ ⏩ ⏪ 🔀 🔁 🔂 🔼 🔽 ⬆️ ⬇️ ⬅️ ➡️ ↩️ ↪️ 🔃 🔄 🎵 🎶 ™️ ©️ ®️ 〰️ ➰ ➿
    🔴 🟠 🟡 🟢 🔵 🟣 ⚫ ⚪ 🟥 🟧 🟨 🟩 🟦 🟪 ⬛ ⬜ 🔶 🔷 🔸 🔹 🏁 🚩 🏳️ 🏴 🏳️‍🌈 🇸🇪 🇳🇴 🇩🇰 🇫🇮 🇬🇧
    🇺🇸 🇩🇪 🇪🇺
  `,
  ),
]
