/*
 * Keeps the chats of one query as sections that a view can subscribe to. There is one paged list
 * per heading: a single one in position mode, otherwise one for the uncategorized chats and one
 * for each active subgroup. Changes in a list, in the unread counts or in the headings end in
 * `publish`, which builds the sections anew and calls the listeners only if something differs.
 * Lists are created and loaded from `start` on; after that, changed workspace records reload the
 * sections they touch, and Telegram changes update rows that are already loaded.
 */
import { sameEntries, sameFields, sameItems, sameJson } from '../../../shared/equality';
import type { TdChangeSet } from '../../../shared/events';
import type { OrgChatCursor } from '../../../shared/telegram-records';
import type { GroupChat } from '../../../shared/workspace-records';
import { compareNames } from '../../foundation/format';
import { type Follower, follow, PagedList, type PagedListState } from '../../foundation/kit';
import { logFailure, rendererLog } from '../../foundation/observability';
import { activeSubgroupsOf, useOrganizationsStore } from '../../foundation/stores';
import {
  isSameOrgChatItem,
  mergeWorkspaceChatRow,
  ORG_CHAT_PAGE_SIZE,
  type OrgChatPageItem,
  UNCATEGORIZED_SUBGROUP_KEY,
} from './orgChatItems';
import { defaultOrgChatService, type OrgChatService } from './orgChatService';
import { readExpansion, storeExpansion } from './sectionExpansion';

export type SortMode = 'position' | 'subgroup';

export interface OrgChatsQuery {
  orgId: string;
  /** One list by recent activity, or a section for each subgroup. */
  sortMode: SortMode;
  /** Limits the list to a subgroup. */
  subgroupId?: string;
  /** Trimmed and in lower case. */
  searchQuery?: string;
  membershipFilter?: 'non_admin';
}

export interface OrgChatSection extends PagedListState<OrgChatPageItem> {
  key: string;
  label: string;
  expanded: boolean;
  /** The number of unread chats in the section. */
  unreadCount: number;
}

type ChatList = PagedList<OrgChatPageItem, OrgChatCursor>;
type Heading = Pick<OrgChatSection, 'key' | 'label'>;

const ALL_CHATS_KEY = 'all';
/** The most chats that the main process returns at once. */
const MAX_PAGE_SIZE = 100;
/**
 * While a chat stays in the query, only a change in one of these fields makes `applyRecords`
 * reload its section.
 */
const RECORD_FIELDS = ['subgroupId', 'type', 'onboardedByUserId', 'subgroupAddedByUserId'] as const;

/** The chats of one query, with a paged list per section, kept up to date with Telegram and the workspace. */
export class OrgChatsController {
  /**
   * The last published result. The array is replaced only when its content differs, so subscribers
   * can compare it by reference.
   */
  private sections: readonly OrgChatSection[] = [];
  private headings: readonly Heading[] = [];
  /**
   * Keyed by Telegram chat ID, like the rows of the lists. It holds the state before a store
   * change, against which `applyRecords` compares.
   */
  private records = new Map<string, GroupChat>();
  /**
   * Keyed by section. It stays empty in position mode, where the single section therefore reports
   * 0.
   */
  private unreadCounts = new Map<string, number>();
  private unreadFollower: Follower | undefined;
  private expansion: Record<string, unknown>;
  private readonly lists = new Map<string, ChatList>();
  private readonly listeners = new Set<() => void>();
  private readonly isGrouped: boolean;

  constructor(
    private readonly query: OrgChatsQuery,
    private readonly service: OrgChatService = defaultOrgChatService,
  ) {
    this.isGrouped = query.sortMode === 'subgroup';
    this.expansion = this.isGrouped ? readExpansion(query.orgId) : {};
  }

  getSections = (): readonly OrgChatSection[] => this.sections;

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  /**
   * Loads the first pages and follows changes. The returned function stops it and discards late responses.
   */
  start(): () => void {
    const { orgId, searchQuery, membershipFilter } = this.query;
    // Read before the store subscription below, so that the first store change has a state to be
    // compared with.
    this.records = this.readRecords();
    this.arrangeSections();
    if (this.isGrouped) {
      const read = () =>
        this.service.getOrgChatSubgroupUnreadCounts({ orgId, searchQuery, membershipFilter });
      this.unreadFollower = follow({ read }, ({ items }) => {
        this.unreadCounts = new Map(items.map((item) => [item.subgroupKey, item.unreadChatCount]));
        this.publish();
      });
    }
    const leaveProjection = this.service.onProjectionChanged((change) => this.applyProjectionChange(change));
    const leaveStore = useOrganizationsStore.subscribe((state, before) => {
      // Goes before the records: if a new subgroup and its first chat arrive in one change, the
      // list must exist by the time `applyRecords` reloads it, because `reload` ignores unknown
      // keys.
      if (state.subgroups !== before.subgroups) this.arrangeSections();
      if (state.groupChats !== before.groupChats) this.applyRecords();
    });
    return () => {
      leaveProjection();
      leaveStore();
      this.unreadFollower?.dispose();
      // Without headings, every list is dropped, so chat summaries that arrive late find no rows
      // to change.
      this.headings = [];
      this.dropListsWithoutHeading();
    };
  }

  loadMore = (key: string): void => void this.lists.get(key)?.loadMore();

  /** Reloads a section whose first page has failed. */
  retry = (key: string): void => this.reload(key);

  /** Reloads every open section from its top. */
  refresh = (): void => {
    for (const { key } of this.headings) this.reload(key);
  };

  toggleSubgroupExpanded = (key: string): void => {
    const wasExpanded = this.isExpanded(key);
    this.expansion = { ...this.expansion, [key]: !wasExpanded };
    storeExpansion(this.query.orgId, this.expansion);
    // Comes after the new flag is set, since `reload` skips collapsed sections. A section is not
    // reloaded while collapsed, so its rows may be absent or out of date when it opens.
    if (!wasExpanded) this.reload(key);
    this.publish();
  };

  private isExpanded(key: string): boolean {
    // The stored values are of unknown type; anything but a literal `false`, including a missing
    // flag, counts as expanded.
    return this.expansion[key] !== false;
  }

  /** Skips collapsed sections, except during a search, which must know whether they have a match. */
  private reload(key: string, newChats = 0): void {
    const list = this.lists.get(key);
    if (!list || !(this.isExpanded(key) || this.query.searchQuery)) return;
    // Asks for as many rows as are loaded now, so that a reload does not shorten the list. With 40
    // rows and 2 added chats it asks for 42, and the added ones push none of the others out.
    void list.reload(list.getState().rows.length + newChats);
  }

  /**
   * Uncategorized chats come first, then the subgroups by name. Equal names are ordered by ID, so
   * that their sections do not swap places between calls.
   */
  private readHeadings(): Heading[] {
    if (!this.isGrouped) return [{ key: ALL_CHATS_KEY, label: '' }];
    const subgroups = activeSubgroupsOf(useOrganizationsStore.getState(), this.query.orgId)
      .sort((a, b) => compareNames(a.name, b.name) || a.id.localeCompare(b.id))
      .map(({ id, name }) => ({ key: id, label: name }));
    return [{ key: UNCATEGORIZED_SUBGROUP_KEY, label: 'Uncategorized' }, ...subgroups];
  }

  /**
   * Lists whose heading remains keep their rows, so a renamed or moved subgroup is not read again.
   * All the added lists are created before the first one is reloaded: a list's change triggers
   * `publish`, which leaves out headings without a list.
   */
  private arrangeSections(): void {
    this.headings = this.readHeadings();
    this.dropListsWithoutHeading();
    const added = this.headings.filter(({ key }) => !this.lists.has(key));
    for (const { key } of added) this.lists.set(key, this.createList(key));
    for (const { key } of added) this.reload(key);
    this.publish();
  }

  private dropListsWithoutHeading(): void {
    for (const [key, list] of this.lists) {
      if (this.headings.some((heading) => heading.key === key)) continue;
      // Deleting an entry while iterating over a Map is well defined in JavaScript; the loop goes
      // on with the remaining entries.
      this.lists.delete(key);
      list.clear();
    }
  }

  private createList(key: string): ChatList {
    const { orgId, searchQuery, membershipFilter } = this.query;
    // In grouped mode the section key itself is sent as the subgroup, also for the uncategorized
    // chats. In position mode it is the query's own limit, and only without one is sorting by date
    // requested.
    const subgroupId = this.isGrouped ? key : this.query.subgroupId;
    const request = {
      orgId,
      searchQuery,
      membershipFilter,
      ...(subgroupId ? { subgroupId } : { sortBy: 'date' as const }),
    };
    const list: ChatList = new PagedList({
      pageSize: ORG_CHAT_PAGE_SIZE,
      maxPageSize: MAX_PAGE_SIZE,
      keyOf: (item) => item.chatId,
      same: isSameOrgChatItem,
      readPage: async (cursor, limit) => {
        // The error is logged here and thrown again, so that the list learns of the failure too.
        const page = await this.service
          .getOrgChatPage({ ...request, cursor, limit })
          .catch((error: unknown) => {
            const isRefresh = list.getState().pending === 'reload';
            logFailure(`Organization chat ${isRefresh ? 'refresh' : 'page'} unavailable:`, error);
            throw error;
          });
        if (cursor && sameJson(cursor, page.nextCursor)) {
          // The list itself stops paging in this case.
          rendererLog.warn('[organization-chats] stopped non-progressing subgroup cursor', {
            organizationId: orgId,
            subgroupKey: subgroupId,
          });
        }
        // An empty page ends the paging, even if the service returns another cursor with it.
        return { rows: page.items, nextCursor: page.items.length > 0 ? page.nextCursor : null };
      },
    });
    list.subscribe(() => this.publish());
    return list;
  }

  /**
   * Leaves out removed chats and those outside the query's subgroup, so that a chat which is
   * removed or moved away looks like a missing key to `applyRecords`.
   */
  private readRecords(): Map<string, GroupChat> {
    const { orgId, subgroupId } = this.query;
    const records = useOrganizationsStore
      .getState()
      .groupChats.filter(
        (chat) =>
          chat.organizationId === orgId &&
          chat.status !== 'removed' &&
          (!subgroupId || chat.subgroupId === subgroupId),
      );
    return new Map(records.map((chat) => [chat.telegramChatId, chat]));
  }

  /** Reloads the sections in which a chat was added, removed or changed, with room for the added chats. */
  private applyRecords(): void {
    const before = this.records;
    this.records = this.readRecords();
    const sectionOf = (chat: GroupChat | undefined) =>
      chat && (this.isGrouped ? (chat.subgroupId ?? UNCATEGORIZED_SUBGROUP_KEY) : ALL_CHATS_KEY);
    const gains = new Map<string, number>();
    // Goes through the keys of both states, since an added chat is only in the new one and a
    // removed chat only in the old one.
    for (const chatId of new Set([...before.keys(), ...this.records.keys()])) {
      const [old, now] = [before.get(chatId), this.records.get(chatId)];
      if (old && now && sameFields(old, now, RECORD_FIELDS)) continue;
      const [from, to] = [sectionOf(old), sectionOf(now)];
      // The keys of `gains` are the sections to reload, the values the rows they gain. A chat that
      // moves from A to B gives A 0 and B 1; a second one makes B 2. A chat that only changes its
      // type gives its section 0, which still reloads it.
      if (from) gains.set(from, gains.get(from) ?? 0);
      if (to && to !== from) gains.set(to, (gains.get(to) ?? 0) + 1);
    }
    if (gains.size === 0) return;
    // Shows a new type in the loaded rows at once, without waiting for the reloads that follow.
    this.changeItems((item) => {
      const type = this.records.get(item.chatId)?.type;
      return type && type !== item.groupChatType ? { ...item, groupChatType: type } : item;
    });
    for (const [key, newChats] of gains) this.reload(key, newChats);
    void this.unreadFollower?.refresh();
  }

  private applyProjectionChange({ listsChanged, chatsChanged }: TdChangeSet): void {
    void this.unreadFollower?.refresh();
    // A change in the main chat list reloads only the ungrouped list; grouped sections just get
    // new summaries for their loaded rows.
    if (!this.isGrouped && listsChanged.includes('main')) this.refresh();
    const changed = new Set(chatsChanged);
    // Only chats with a loaded row need a summary; changes to others are dropped here.
    const chatIds = this.sections.flatMap(({ rows }) =>
      rows.map(({ chatId }) => chatId).filter((id) => changed.has(id)),
    );
    if (chatIds.length === 0) return;
    this.service.getChatSummaries({ chatIds }).then(
      ({ items }) => {
        const summaries = new Map(items.map((summary) => [summary.chatId, summary]));
        // Rows may have come, gone or moved during the request, so the summaries are matched by
        // chat ID with the rows of this moment.
        this.changeItems((item) => {
          const summary = summaries.get(item.chatId);
          return summary ? mergeWorkspaceChatRow(item, summary) : item;
        });
      },
      // When this read fails, the next change or reload updates these chats.
      () => {},
    );
  }

  /**
   * `change` must return the same item when it has nothing to alter. If no row differs, the list
   * gets its own array back instead of a new one.
   */
  private changeItems(change: (item: OrgChatPageItem) => OrgChatPageItem): void {
    for (const list of this.lists.values()) {
      list.update((rows) => {
        const changed = rows.map(change);
        return sameItems(changed, rows) ? rows : changed;
      });
    }
  }

  private publish(): void {
    const sections = this.headings.flatMap(({ key, label }): OrgChatSection | [] => {
      const state = this.lists.get(key)?.getState();
      const unreadCount = this.unreadCounts.get(key) ?? 0;
      return state ? { ...state, key, label, expanded: this.isExpanded(key), unreadCount } : [];
    });
    if (sameItems(sections, this.sections, (a, b) => sameEntries<unknown>({ ...a }, { ...b }))) return;
    this.sections = sections;
    // Iterates over a copy, because a listener may subscribe or unsubscribe others while it runs,
    // and a Set would also visit entries added during the loop.
    for (const listener of [...this.listeners]) listener();
  }
}
