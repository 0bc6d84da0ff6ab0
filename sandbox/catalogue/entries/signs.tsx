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
import { Group, Specimen } from '../Specimen';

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

export const signs: CatalogueEntry[] = [
  { id: 'tags', title: 'Badges and tags', Content: Tags },
  { id: 'notices', title: 'Notices and progress', Content: Notices },
  { id: 'icons', title: 'Icons', Content: Icons },
];
