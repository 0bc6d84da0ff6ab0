/** The page's icons, one component each. */
import { createIcon, type FillableIconProps, type IconComponent, type IconProps } from './createIcon';
import { drawings } from './drawings';

export type { FillableIconProps, IconComponent, IconProps } from './createIcon';
export * from './messageStatusIcons';
export * from './specialIcons';

type Drawings = typeof drawings;
/**
 * Keeps each name tied to its own props: an icon accepts `FillableIconProps` only if the static
 * type of its drawing has a `filled` key.
 */
type Icons = {
  [Name in keyof Drawings]: IconComponent<
    Drawings[Name] extends { filled: unknown } ? FillableIconProps : IconProps
  >;
};

/**
 * Built once, when the module loads, so each component keeps one identity between renders.
 * `Object.fromEntries` forgets which name has which type, hence the cast.
 */
const icons = Object.fromEntries(
  Object.entries(drawings).map(([name, drawing]) => [name, createIcon(name, drawing)]),
) as Icons;

/**
 * Exports need literal names, so a new drawing must be added here too. Names that `specialIcons`
 * exports, such as `NewFolderIcon`, must stay out: a local export takes precedence over `export *`
 * and would hide the special component without an error.
 */
export const {
  Notification,
  NotificationOff,
  Message,
  Comment,
  Edit,
  EditPhoto,
  Delete,
  Search,
  Settings,
  Close,
  ContactBook,
  Link,
  Copy,
  Add,
  Folder,
  Pin,
  User,
  Users,
  GroupChat,
  Channel,
  MoreVertical,
  OrganizationChats,
  LogOut,
  ArrowLeft,
  ArrowRight,
  ArrowDown,
  ArrowUp,
  CaretDown,
  Share,
  Mic,
  Transcribe,
  Lock,
  Info,
  Help,
  NewWindow,
  Refresh,
  Calendar,
  AddGroupChat,
  AutoDelete,
  Bot,
  CircleCheck,
  Document,
  EditAlt,
  Forward,
  ImageIcon,
  NotificationOn,
  Phone,
  TeamLead,
  Telegram,
  Upload,
  VideoLibrary,
  AddUsersIcon,

  // Actions, players and marks
  Check,
  ChevronLeft,
  ChevronRight,
  Reply,
  Topic,
  Download,
  Poll,
  Stop,
  Report,
  Play,
  Pause,
  Clock,
  Bold,
  Italic,
  Underline,
  Strikethrough,
  Code,
  Attach,
  Emoji,
  Send,
  Gif,
  Music,
  Activity,
  Feedback,
  QrCode,
  Show,
  Hide,
  Verified,
  Owner,
  Admin,
  Archive,
  Location,
  Warning,
  ListCompact,
  ListComfortable,

  // Pictograms of workspace avatars
  Rocket,
  Sparkles,
  Globe,
  Building,
  Star,
  Target,
  Diamond,
  Factory,
  Store,
  Hospital,
  School,
  Office,
} = icons;
