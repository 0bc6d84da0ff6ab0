/*
 * Lists the colours and the icons that can be chosen for an avatar. Both are plain constants, and
 * `as const` keeps the exact hex values and ids in their types instead of widening them to
 * strings.
 */
import {
  Building,
  Diamond,
  Factory,
  Globe,
  Hospital,
  Office,
  Rocket,
  School,
  Sparkles,
  Star,
  Store,
  Target,
} from '../../foundation/icons';

/**
 * The default avatars use '#8B5DFF' (Violet) and '#66e0c7' (Mint) from this list, so changing or
 * dropping either value leaves a default without an entry here. A plain string comparison needs
 * the same letter case too.
 */
export const WORKSPACE_COLORS = [
  { value: '#F44336', label: 'Red' },
  { value: '#FF9800', label: 'Orange' },
  { value: '#FFD700', label: 'Yellow' },
  { value: '#4CAF50', label: 'Green' },
  { value: '#66e0c7', label: 'Mint' },
  { value: '#00BCD4', label: 'Teal' },
  { value: '#00F5FF', label: 'Cyan' },
  { value: '#3F51B5', label: 'Indigo' },
  { value: '#8B5DFF', label: 'Violet' },
  { value: '#9C27B0', label: 'Purple' },
  { value: '#E91E63', label: 'Raspberry' },
  { value: '#FF6B9D', label: 'Pink' },
] as const;

/** The ids are stored in the records, so they must not change. */
export const WORKSPACE_ICONS = [
  { id: 'rocket', label: 'Rocket', Icon: Rocket },
  { id: 'sparkles', label: 'Magic', Icon: Sparkles },
  { id: 'globe', label: 'Globe', Icon: Globe },
  { id: 'building', label: 'Building', Icon: Building },
  { id: 'star', label: 'Star', Icon: Star },
  { id: 'target', label: 'Target', Icon: Target },
  { id: 'diamond', label: 'Diamond', Icon: Diamond },
  { id: 'factory', label: 'Factory', Icon: Factory },
  { id: 'store', label: 'Store', Icon: Store },
  { id: 'hospital', label: 'Hospital', Icon: Hospital },
  { id: 'school', label: 'School', Icon: School },
  { id: 'office', label: 'Office', Icon: Office },
] as const;
