/*
 * Shows what the other components are built on: colours, type, layout and surfaces. Each page
 * turns a constant list of names into specimens, so a new colour, variant or gradient is mostly a
 * matter of adding its name. Small helpers supply the same filler content throughout, which leaves
 * the surface or the spacing as the only difference between neighbours. The pages hold no state.
 */
import {
  BlackGlass,
  Container,
  GradientSurface,
  GreyGlass,
  HoverCard,
  Separator,
  Stack,
  SubmergedGlassSurface,
  Text,
  type TextProps,
  WhiteGlass,
} from '../../../src/frontend/foundation/ui';
import type { CatalogueEntry } from '../entry';
import { Group, Specimen } from '../Specimen';

/**
 * Each name is the end of a CSS custom property: `red` becomes `name-red`, which is drawn with
 * `var(--color-name-red)`. The names must match the stylesheet letter for letter, as neither
 * TypeScript nor the browser reports a wrong one; its swatch would just be transparent inside its
 * outline.
 */
const colorGroups = {
  Grounds: ['surface-deep', 'surface-dark', 'surface-solid-grey', 'surface-raised'],
  Text: ['text-primary', 'text-secondary', 'text-tertiary'],
  Brand: ['primary-blue', 'primary-blue-fill', 'secondary-mint'],
  Status: ['success', 'warning', 'error', 'error-fill', 'info'],
  'Names of senders': ['red', 'green', 'yellow', 'blue', 'purple', 'pink', 'cyan'].map(
    (name) => `name-${name}`,
  ),
};

/**
 * The outline is an inset shadow and not a border, so it takes no room from the swatch of 112 by
 * 56 and still marks the edge of a colour close to the background.
 */
function Colors() {
  return Object.entries(colorGroups).map(([title, names]) => (
    <Group key={title} title={title}>
      {names.map((name) => (
        <Specimen key={name} name={name}>
          <div
            style={{
              width: 112,
              height: 56,
              borderRadius: 10,
              background: `var(--color-${name})`,
              boxShadow: 'inset 0 0 0 1px var(--color-border)',
            }}
          />
        </Specimen>
      ))}
    </Group>
  ));
}

/**
 * The type is taken from the prop itself, with undefined removed because the prop is optional. A
 * name that Text no longer knows thus fails to compile, but a variant newly added to Text goes
 * unnoticed until it is listed here.
 */
const textVariants: NonNullable<TextProps['variant']>[] = [
  'h1',
  'h2',
  'h3',
  'h4',
  'body-large',
  'body-medium',
  'body-small',
  'details',
  'caption',
];

/**
 * The sample line mixes Latin, Cyrillic and digits, so a font that lacks one of them shows up in
 * every variant. The truncated text needs its parent of 180 pixels, since without a limit there
 * would be nothing to cut.
 */
function Typography() {
  return (
    <>
      <Group title="Variants">
        {textVariants.map((variant) => (
          <Specimen key={variant} name={variant} wide>
            <Text variant={variant}>
              The calm way to run a community · Спокойное сообщество · 1,284 members
            </Text>
          </Specimen>
        ))}
      </Group>
      <Group title="Weights and colours">
        {(['regular', 'medium', 'semibold', 'bold'] as const).map((weight) => (
          <Specimen key={weight} name={weight}>
            <Text weight={weight}>Onboarding chats</Text>
          </Specimen>
        ))}
        {(['primary', 'secondary', 'tertiary'] as const).map((color) => (
          <Specimen key={color} name={color}>
            <Text color={color}>Onboarding chats</Text>
          </Specimen>
        ))}
        <Specimen name="truncate">
          <div style={{ width: 180 }}>
            <Text truncate>A title that is longer than its place</Text>
          </div>
        </Specimen>
      </Group>
    </>
  );
}

/**
 * A tinted block that makes the gaps and edges of a layout visible. The minimum width keeps it
 * recognisable even without children.
 */
function Box({ children }: { children?: string }) {
  return (
    <div
      style={{
        minWidth: 40,
        padding: '8px 12px',
        borderRadius: 8,
        background: 'var(--color-primary-blue-soft)',
        fontSize: 13,
      }}
    >
      {children}
    </div>
  );
}

/**
 * The first Stack passes no props, so its name, "column, md", states the defaults and has to
 * follow them. In the centred row the heading differs in height from the boxes, which makes the
 * alignment visible. Around the vertical separators, `stretch` lets the line grow to the height of
 * the row.
 */
function Layout() {
  return (
    <>
      <Group title="Stack">
        <Specimen name="column, md">
          <Stack>
            <Box>One</Box>
            <Box>Two</Box>
          </Stack>
        </Specimen>
        <Specimen name="row, 2xl, align center">
          <Stack direction="row" spacing="2xl" align="center">
            <Box>One</Box>
            <Text variant="h2">Two</Text>
            <Box>Three</Box>
          </Stack>
        </Specimen>
        <Specimen name="row, space-between" wide>
          <Stack direction="row" justify="space-between">
            <Box>One</Box>
            <Box>Two</Box>
            <Box>Three</Box>
          </Stack>
        </Specimen>
      </Group>
      <Group title="Container">
        <Specimen name="sm, padding lg" wide>
          <Container maxWidth="sm" padding="lg" style={{ background: 'var(--color-fill-faint)' }}>
            <Box>Content</Box>
          </Container>
        </Specimen>
      </Group>
      <Group title="Separator">
        {(['solid', 'dashed', 'glass'] as const).map((variant) => (
          <Specimen key={variant} name={variant}>
            <div style={{ width: 220 }}>
              <Separator variant={variant} spacing="lg" />
            </div>
          </Specimen>
        ))}
        {(['solid', 'dashed', 'glass'] as const).map((variant) => (
          <Specimen key={variant} name={`vertical ${variant}`}>
            <Stack direction="row" spacing="xs" align="stretch">
              <Box>One</Box>
              <Separator orientation="vertical" variant={variant} />
              <Box>Two</Box>
            </Stack>
          </Specimen>
        ))}
      </Group>
    </>
  );
}

const gradients = [
  'dark',
  'purple',
  'stats-teal',
  'stats-purple',
  'stats-blue',
  'stats-ownership-good',
  'stats-ownership-warning',
] as const;
/**
 * The shorthand makes each component's name the key, and that key becomes the specimen's label.
 */
const glasses = { GreyGlass, WhiteGlass, BlackGlass, SubmergedGlassSurface };

/**
 * The same content for every surface, with a secondary and a primary text, so that the contrast of
 * both can be compared.
 */
function Figure() {
  return (
    <div style={{ width: 200, padding: 18 }}>
      <Text variant="details" color="secondary">
        Active members
      </Text>
      <Text variant="h2">1,284</Text>
    </div>
  );
}

/**
 * `Glass` is written with a capital because JSX would take a lower-case name for an HTML element.
 * The glasses lie on a colourful gradient, as a see-through surface shows little on a plain
 * ground. In the last card the radius of 20 pixels is given twice, to the card and to the surface
 * inside it; the two must agree or their corners part.
 */
function Surfaces() {
  return (
    <>
      <Group title="GradientSurface">
        {gradients.map((variant) => (
          <Specimen key={variant} name={variant}>
            <GradientSurface variant={variant}>
              <Figure />
            </GradientSurface>
          </Specimen>
        ))}
      </Group>
      <Group title="Glass">
        {Object.entries(glasses).map(([name, Glass]) => (
          <Specimen key={name} name={name}>
            <div
              style={{
                padding: 20,
                borderRadius: 12,
                background: 'linear-gradient(120deg, #24406f, #1c4b47 60%, #3d2f5e)',
              }}
            >
              <Glass>
                <Figure />
              </Glass>
            </div>
          </Specimen>
        ))}
      </Group>
      <Group title="HoverCard">
        <Specimen name="interactive">
          <HoverCard>
            <GradientSurface>
              <Figure />
            </GradientSurface>
          </HoverCard>
        </Specimen>
        <Specimen name="still, radius 20px">
          <HoverCard interactive={false} radius="20px">
            <GradientSurface style={{ borderRadius: 20 }}>
              <Figure />
            </GradientSurface>
          </HoverCard>
        </Specimen>
      </Group>
    </>
  );
}

/**
 * The order here is the order in which the entries enter the full list.
 */
export const foundations: CatalogueEntry[] = [
  { id: 'colors', title: 'Colours', Content: Colors },
  { id: 'typography', title: 'Typography', Content: Typography },
  { id: 'layout', title: 'Layout', Content: Layout },
  { id: 'surfaces', title: 'Surfaces', Content: Surfaces },
];
