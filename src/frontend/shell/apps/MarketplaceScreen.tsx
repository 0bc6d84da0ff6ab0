/*
 * Lays out three sections of static listings: companies, products and channels. The search text
 * and the chosen category are state of the screen, and filterListings applies both to the channels
 * alone; the other two sections are always shown in full. Section supplies the heading and the
 * list element, and each card component supplies one item of that list.
 */
import { type ReactNode, useState } from 'react';
import { Users, Verified } from '../../foundation/icons';
import { Button, Text } from '../../foundation/ui';
import {
  ALL_CATEGORIES,
  type ChannelListing,
  channelCategories,
  channels,
  companies,
  filterListings,
  products,
} from './catalogue';
import { CategoryChips, ShowcasePage, tinted } from './showcase';
import styles from './showcase.module.css';

export function MarketplaceScreen() {
  const [search, setSearch] = useState('');
  // The chips come from the categories of the channels, and the starting value is the one that
  // shows them all.
  const [category, setCategory] = useState(ALL_CATEGORIES);
  return (
    <ShowcasePage title="Marketplace" searchPlaceholder="Search channels, products..." onSearch={setSearch}>
      <Section title="Discover Companies" className={styles.companies}>
        {companies.map((company) => (
          <CompanyCard key={company.name} company={company} />
        ))}
      </Section>
      <Section title="Crypto Products" className={styles.products}>
        {products.map((product) => (
          <ProductRow key={product.symbol} product={product} />
        ))}
      </Section>
      <CategoryChips categories={channelCategories} selected={category} onSelect={setCategory} />
      <Section title="Popular Channels" className={styles.channels}>
        {filterListings(channels, search, category).map((channel) => (
          <ChannelCard key={channel.name} channel={channel} />
        ))}
      </Section>
    </ShowcasePage>
  );
}

/**
 * The children go straight into a list element, so each must render a list item as its root, as
 * the three card components do. The heading is an h2 whatever its visual size, which places it
 * between the page's h1 and the h3 names of the channels.
 */
function Section({ title, className, children }: { title: string; className?: string; children: ReactNode }) {
  return (
    <section className={styles.section}>
      <Text as="h2" variant="h4">
        {title}
      </Text>
      <ul className={className}>{children}</ul>
    </section>
  );
}

/**
 * The type is taken from the catalogue's array, so a field added to every company there is
 * available here without a second declaration. The picture is hidden from screen readers because
 * it only decorates the name beside it.
 */
function CompanyCard({ company }: { company: (typeof companies)[number] }) {
  return (
    <li className={styles.company} style={tinted(company.tint)}>
      <div className={styles.row}>
        <div className={styles.grows}>
          <Text variant="h3">{company.name}</Text>
          <Text variant="body-small" color="secondary">
            {company.tagline}
          </Text>
        </div>
        <span className={styles.picture} aria-hidden="true">
          {company.picture}
        </span>
      </div>
      <Text variant="body-small">{company.description}</Text>
      <Button type="button" size="sm" variant="secondary" className={styles.callToAction}>
        {company.action}
      </Button>
    </li>
  );
}

/**
 * The coin shows the first letter of the symbol, 'B' for 'BTC', and is hidden from screen readers
 * because the full symbol follows. The colour of the change depends on its first character:
 * '+2.4%' is styled as a gain, and text without a leading plus as a loss.
 */
function ProductRow({ product }: { product: (typeof products)[number] }) {
  return (
    <li className={styles.product} style={tinted(product.tint)}>
      <span className={styles.coin} aria-hidden="true">
        {product.symbol[0]}
      </span>
      <div className={styles.grows}>
        <Text variant="body-small" weight="semibold">
          {product.name}
        </Text>
        <Text variant="caption" color="tertiary">
          {product.symbol}
        </Text>
      </div>
      <div className={styles.price}>
        <Text variant="body-small" weight="semibold">
          {product.price}
        </Text>
        <span className={product.change.startsWith('+') ? styles.gain : styles.loss}>{product.change}</span>
      </div>
      <Button type="button" size="sm" variant="secondary" className={styles.short}>
        Get
      </Button>
    </li>
  );
}

/**
 * The avatar is hidden from screen readers, while the verified mark is given a role and a label so
 * that it is announced as part of the channel's heading.
 */
function ChannelCard({ channel }: { channel: ChannelListing }) {
  return (
    <li className={styles.card} style={tinted(channel.tint)}>
      <div className={styles.row}>
        <span className={styles.emblem} aria-hidden="true">
          {channel.avatar}
        </span>
        <div className={styles.grows}>
          <h3 className={styles.name}>
            {channel.name}
            {channel.verified && <Verified size={16} role="img" aria-hidden={false} aria-label="Verified" />}
          </h3>
          <Text as="p" variant="details" color="secondary">
            {channel.description}
          </Text>
        </div>
      </div>
      <div className={styles.row}>
        <span className={styles.members}>
          <Users size={16} />
          {channel.members} members
        </span>
        <Button type="button" size="sm" className={styles.short}>
          Join
        </Button>
      </div>
    </li>
  );
}
