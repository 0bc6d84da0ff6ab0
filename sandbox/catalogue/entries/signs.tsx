import { Avatar, AvatarStack, AvatarTelegram } from '../../../src/frontend/foundation/avatars';
import * as icons from '../../../src/frontend/foundation/icons';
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

const badgeVariants = ['primary', 'secondary', 'success', 'warning', 'error', 'neutral'] as const;
const sizes = ['sm', 'md', 'lg'] as const;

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

function Icons() {
  return (
    <Group title="In the colour of the text around them">
      {Object.entries(icons).map(([name, Icon]) => (
        <Specimen key={name} name={name}>
          <div style={{ display: 'flex', justifyContent: 'center', width: 96, padding: '10px 0 4px' }}>
            <Icon />
          </div>
        </Specimen>
      ))}
    </Group>
  );
}

function Avatars() {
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

export const signs: CatalogueEntry[] = [
  { id: 'tags', title: 'Badges and tags', Content: Tags },
  { id: 'avatars', title: 'Avatars', Content: Avatars },
  { id: 'notices', title: 'Notices and progress', Content: Notices },
  { id: 'icons', title: 'Icons', Content: Icons },
];
