/*
 * Lays out the small visual parts, such as badges, alerts, progress, icons and avatars, as named
 * specimens in groups. The components hold no state: they map over lists of sizes, variants and
 * people, so a new value in a list adds a specimen. Some lists are written here, while the role
 * tags and icons are read from the modules that define them and grow with those. `signs` turns the
 * components into pages, and only the crash screen takes a whole window.
 */
import type { ReactNode } from 'react';
import { Avatar, AvatarStack, AvatarTelegram, avatarPalette } from '../../../src/frontend/foundation/avatars';
import * as icons from '../../../src/frontend/foundation/icons';
import { CrashScreen } from '../../../src/frontend/foundation/observability/CrashScreen';
import {
  Alert,
  Badge,
  Button,
  ProgressBar,
  RoleTag,
  type RoleTagVariant,
  roleTagLabels,
  Spinner,
} from '../../../src/frontend/foundation/ui';
import type { CatalogueEntry } from '../entry';
import { people } from '../people';
import { Group, Specimen } from '../Specimen';
import portrait from './portrait.svg';

/**
 * `as const` keeps the literal types, so each name can be passed as a `variant` without a cast;
 * the same holds for the sizes below.
 */
const badgeVariants = ['primary', 'secondary', 'success', 'warning', 'error', 'neutral'] as const;
const sizes = ['sm', 'md', 'lg'] as const;

/**
 * Each size gets six badges with content and six dots, 36 in all. The two lists in a group use the
 * same keys, which React allows because each array is keyed on its own. The role tags come from
 * `roleTagLabels`, so a new role appears here without a change; the cast is needed because
 * `Object.keys` returns plain strings.
 */
function Tags() {
  return (
    <>
      {sizes.map((size) => (
        <Group key={size} title={`Badge, ${size}`}>
          {badgeVariants.map((variant) => (
            <Specimen key={variant} name={variant}>
              <Badge variant={variant} size={size}>
                {variant === 'neutral' ? 'Archived' : '128'}
              </Badge>
            </Specimen>
          ))}
          {badgeVariants.map((variant) => (
            <Specimen key={variant} name="dot">
              <Badge variant={variant} size={size} dot />
            </Specimen>
          ))}
        </Group>
      ))}
      <Group title="RoleTag">
        {(Object.keys(roleTagLabels) as RoleTagVariant[]).map((variant) => (
          <Specimen key={variant} name={variant}>
            <RoleTag variant={variant} />
          </Specimen>
        ))}
        <Specimen name="label and caret">
          <RoleTag variant="request-access" label="Set classification" showCaret />
        </Specimen>
      </Group>
    </>
  );
}

/**
 * The first alert passes no severity and so shows the default, which the caption calls "info". The
 * bars cover 0, 100 and a value between, and each puts its value into its label, so no two labels
 * are alike.
 */
function Notices() {
  return (
    <>
      <Group title="Alert">
        <Specimen name="info" wide>
          <Alert>Members are added in small steps, so that Telegram does not limit your account.</Alert>
        </Specimen>
        <Specimen name="success" wide>
          <Alert severity="success">All 42 members were added.</Alert>
        </Specimen>
        <Specimen name="warning" wide>
          <Alert
            severity="warning"
            action={
              <Button size="sm" variant="secondary">
                Show them
              </Button>
            }
          >
            3 people could not be added because of their privacy settings.
          </Alert>
        </Specimen>
        <Specimen name="error" wide>
          <Alert severity="error">The workspace could not be reached.</Alert>
        </Specimen>
      </Group>
      <Group title="Progress">
        {[20, 32].map((size) => (
          <Specimen key={size} name={`${size} px`}>
            <Spinner size={size} />
          </Specimen>
        ))}
        {[0, 38, 100].map((value) => (
          <Specimen key={value} name={`${value} %`}>
            <div style={{ width: 220 }}>
              <ProgressBar value={value} label={`Adding members, ${value} %`} />
            </div>
          </Specimen>
        ))}
      </Group>
    </>
  );
}

/**
 * These are finished elements and not components, since each needs props that the plain list in
 * `Icons` does not pass. The text on the left is both caption and React key.
 */
const iconVariants: Record<string, ReactNode> = {
  'Message, filled': <icons.Message filled />,
  'Folder, filled': <icons.Folder filled />,
  'NewFolderIcon, filled': <icons.NewFolderIcon filled color="var(--color-primary-blue-fill)" />,
  'User, filled': <icons.User filled />,
  'Users, filled': <icons.Users filled />,
  'GroupChat, filled': <icons.GroupChat filled />,
  'PanelCollapse, collapsed': <icons.PanelCollapse collapsed />,
  'MessageBubble…, read': <icons.MessageBubbleDeliveredIcons read />,
};

/**
 * The position in this list picks the background in `Icons`, so a new order changes the colours
 * too.
 */
const pictograms = [
  icons.Rocket,
  icons.Sparkles,
  icons.Globe,
  icons.Building,
  icons.Star,
  icons.Target,
  icons.Diamond,
  icons.Factory,
  icons.Store,
  icons.Hospital,
  icons.School,
  icons.Office,
];

/**
 * Walks over the exports of the icon module and renders each without props. A new icon therefore
 * appears on its own, and an export that is not such a component would break the page. The names
 * come sorted, as the keys of a module namespace do. Each pictogram needs a `displayName`, its key
 * and caption. The remainder starts the palette again when it runs out: with 5 colours, index 7
 * would take the one at index 2.
 */
function Icons() {
  return (
    <>
      <Group title="In the colour of the text around them" columns={8}>
        {Object.entries(icons).map(([name, Icon]) => (
          <Specimen key={name} name={name}>
            <Icon />
          </Specimen>
        ))}
      </Group>
      <Group title="Variants" columns={8}>
        {Object.entries(iconVariants).map(([name, icon]) => (
          <Specimen key={name} name={name}>
            {icon}
          </Specimen>
        ))}
      </Group>
      <Group title="Pictograms of workspaces">
        {pictograms.map((Pictogram, index) => (
          <Specimen key={Pictogram.displayName} name={Pictogram.displayName!}>
            <span
              style={{
                display: 'grid',
                width: 48,
                height: 48,
                borderRadius: 12,
                placeItems: 'center',
                background: avatarPalette[index % avatarPalette.length]!.background,
              }}
            >
              <Pictogram size={28} />
            </span>
          </Specimen>
        ))}
      </Group>
    </>
  );
}

/**
 * The `Avatar` group goes from a picture that loads to one that fails and on to an avatar without
 * picture or name, so the fallbacks can be compared side by side.
 */
function Avatars() {
  // The stacks get ids alone, so they depend on the lookup that `installPeople` puts on `window`
  // before the first render. The label "10 people" is fixed text and holds as long as `people` has
  // ten members.
  const ids = people.map(({ id }) => id);
  return (
    <>
      <Group title="AvatarTelegram">
        {people.slice(0, 8).map(({ id, name, user }) => (
          <Specimen key={id} name={name}>
            <AvatarTelegram user={user} />
          </Specimen>
        ))}
        {[24, 64].map((size) => (
          <Specimen key={size} name={`${size} px`}>
            <AvatarTelegram user={people[0]!.user} size={size} />
          </Specimen>
        ))}
      </Group>
      <Group title="Avatar">
        {(['sm', 'md', 'lg', 'xl'] as const).map((size) => (
          <Specimen key={size} name={size}>
            <Avatar size={size} fallback="Berlin volunteers" />
          </Specimen>
        ))}
        {(['circle', 'rounded', 'square'] as const).map((shape) => (
          <Specimen key={shape} name={`picture, ${shape}`}>
            <Avatar size="lg" shape={shape} src={portrait} alt={`Portrait, ${shape}`} />
          </Specimen>
        ))}
        <Specimen name="picture that fails">
          <Avatar size="lg" src="missing.png" fallback="Open Streets" />
        </Specimen>
        <Specimen name="nothing known">
          <Avatar size="lg" />
        </Specimen>
      </Group>
      <Group title="AvatarStack">
        <Specimen name="three">
          <AvatarStack userIds={ids.slice(0, 3)} aria-label="3 people" />
        </Specimen>
        <Specimen name="ten, at most four">
          <AvatarStack userIds={ids} aria-label="10 people" />
        </Specimen>
        <Specimen name="36 px">
          <AvatarStack userIds={ids} size={36} max={6} aria-label="10 people, large" />
        </Specimen>
      </Group>
    </>
  );
}

/**
 * The copying resolves at once without copying anything, so the step of this entry leads to the
 * state after a success. Reloading does nothing, and the catalogue stays where it is.
 */
function Crash() {
  return <CrashScreen onReload={() => {}} onCopySupportInformation={async () => {}} />;
}

/**
 * Entries without `isWindow` are drawn as sheets, to which main.tsx adds the title as a heading;
 * the crash screen gets no heading.
 */
export const signs: CatalogueEntry[] = [
  { id: 'tags', title: 'Badges and tags', Content: Tags },
  { id: 'avatars', title: 'Avatars', Content: Avatars },
  { id: 'notices', title: 'Notices and progress', Content: Notices },
  { id: 'icons', title: 'Icons', Content: Icons },
  {
    id: 'crash-screen',
    title: 'Crash screen',
    Content: Crash,
    isWindow: true,
    steps: [['press', 'Copy support information']],
  },
];
