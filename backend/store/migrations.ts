// The steps from an empty file to the tables of today, in order. A step that
// has been released is never edited: the next change is a new step. Each table
// says what its columns mean where it is made. The triggers that note changes for
// sync stand in `change-notes.ts` by now, which replaces those of the steps.
export const migrations: readonly string[] = [
  `
  CREATE TABLE meta (
    key TEXT PRIMARY KEY,
    value TEXT NOT NULL
  ) WITHOUT ROWID;

  -- Settings that belong to the data: they refer to ids in it and travel with it.
  CREATE TABLE store_settings (
    key TEXT PRIMARY KEY,
    value TEXT NOT NULL              -- JSON
  ) WITHOUT ROWID;

  -- Workspace folders; one without a parent is a space.
  CREATE TABLE folders (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    sort_order REAL NOT NULL,
    parent_id TEXT REFERENCES folders (id)
  ) WITHOUT ROWID;

  CREATE TABLE projects (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    goal TEXT,
    body TEXT,
    status TEXT NOT NULL,            -- active, archived
    color TEXT NOT NULL,
    icon TEXT,
    due TEXT,
    folder_id TEXT REFERENCES folders (id),  -- none: the default space
    sort_order REAL NOT NULL,
    label_palette TEXT,              -- JSON list of labels; none: the default palette
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
  ) WITHOUT ROWID;

  -- Which projects came with the demo workspace. Known on this device only.
  CREATE TABLE project_origin (
    project_id TEXT PRIMARY KEY REFERENCES projects (id) ON DELETE CASCADE,
    origin TEXT NOT NULL             -- demo, demo-kept
  ) WITHOUT ROWID;

  -- Ids of deleted projects and folders: they are never given again, so that
  -- old links and trash entries meet no stranger.
  CREATE TABLE used_ids (
    id TEXT PRIMARY KEY
  ) WITHOUT ROWID;

  -- Folders inside a project's tree.
  CREATE TABLE item_folders (
    id TEXT PRIMARY KEY,
    project_id TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    sort_order REAL NOT NULL,
    parent_id TEXT REFERENCES item_folders (id)
  ) WITHOUT ROWID;
  CREATE INDEX item_folders_by_project ON item_folders (project_id);

  -- Pages, tasks and diagrams. Texts of any size lie in item_bodies, so that
  -- lists never read past them.
  CREATE TABLE items (
    row INTEGER PRIMARY KEY,         -- names the item in search_texts
    id TEXT NOT NULL UNIQUE,
    slug TEXT NOT NULL,
    type TEXT NOT NULL,              -- task, note, diagram
    title TEXT NOT NULL,
    body_format TEXT NOT NULL,       -- html, text
    project_id TEXT NOT NULL,        -- may name a deleted project while in the trash
    status TEXT NOT NULL,
    priority TEXT NOT NULL,
    due_date TEXT,
    due_end_date TEXT,
    scheduled_at TEXT,
    scheduled_end_at TEXT,
    recurrence TEXT,
    all_day INTEGER NOT NULL,
    on_board INTEGER NOT NULL,
    labels TEXT NOT NULL,            -- JSON list
    checklist TEXT NOT NULL,         -- JSON list
    active_version_id TEXT,
    board_rank TEXT,
    sidebar_rank TEXT NOT NULL,
    sidebar_sort_order REAL,
    sidebar_folder_id TEXT,
    base_font_size_px INTEGER,
    layout_width TEXT,
    language TEXT,
    lang_pinned INTEGER NOT NULL,
    locked INTEGER NOT NULL,
    source_item_id TEXT,             -- the page whose content it was made from
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    deleted_at TEXT,                 -- set: it lies in the trash
    deletion_id TEXT                 -- names this deletion for its undo
  );
  CREATE INDEX items_by_project ON items (project_id, on_board, status) WHERE deleted_at IS NULL;
  CREATE INDEX items_by_change ON items (updated_at DESC, id) WHERE deleted_at IS NULL;
  CREATE INDEX items_by_folder ON items (sidebar_folder_id) WHERE sidebar_folder_id IS NOT NULL;
  CREATE INDEX items_in_trash ON items (deleted_at) WHERE deleted_at IS NOT NULL;

  CREATE TABLE item_bodies (
    item_id TEXT PRIMARY KEY REFERENCES items (id) ON DELETE CASCADE,
    body TEXT NOT NULL
  );

  -- Every address an item ever had. A pair is never given to another item.
  CREATE TABLE item_slugs (
    project_id TEXT NOT NULL,
    slug TEXT NOT NULL,
    item_id TEXT NOT NULL REFERENCES items (id) ON DELETE CASCADE,
    PRIMARY KEY (project_id, slug)
  ) WITHOUT ROWID;
  CREATE INDEX item_slugs_by_item ON item_slugs (item_id);

  -- What each body refers to, as it stands there: an item id, or a slug in a
  -- project. Which item that is, is asked when it is read: the target may come
  -- later, go to the trash and come back.
  CREATE TABLE item_links (
    source_id TEXT NOT NULL REFERENCES items (id) ON DELETE CASCADE,
    project_id TEXT NOT NULL,        -- '': target is an item id
    target TEXT NOT NULL,
    PRIMARY KEY (source_id, project_id, target)
  ) WITHOUT ROWID;
  CREATE INDEX item_links_by_target ON item_links (target, project_id);

  CREATE TABLE item_versions (
    id TEXT PRIMARY KEY,
    item_id TEXT NOT NULL REFERENCES items (id) ON DELETE CASCADE,
    created_at TEXT NOT NULL,        -- orders the versions; unique within an item
    captured_at TEXT,                -- the clock at the capture; none: nothing merges into it
    kind TEXT NOT NULL,              -- auto, named, restore_point
    label TEXT,
    item_type TEXT NOT NULL,
    title TEXT NOT NULL,
    status TEXT,
    snapshot TEXT NOT NULL,          -- JSON: the properties kept with it
    convert_anchor INTEGER NOT NULL DEFAULT 0,
    body TEXT                        -- none: it is the active one, whose text is the item's
  );
  CREATE UNIQUE INDEX item_versions_by_item ON item_versions (item_id, created_at);

  CREATE TABLE templates (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    body TEXT NOT NULL,
    created_at TEXT NOT NULL
  );

  -- The undo history of each page over restarts.
  CREATE TABLE editor_history (
    item_id TEXT PRIMARY KEY REFERENCES items (id) ON DELETE CASCADE,
    kind TEXT NOT NULL,              -- note, code
    state TEXT NOT NULL              -- JSON
  );

  -- Titles and texts as the search reads them, under the item's row.
  CREATE VIRTUAL TABLE search_texts USING fts5 (
    title, body, tokenize = 'unicode61 remove_diacritics 0', prefix = '2 3'
  );
  `,
  `
  -- Stored pictures and copied files. Each content lies once in the folder of attachments,
  -- under the SHA-256 that names it here.
  CREATE TABLE blobs (
    hash TEXT PRIMARY KEY,
    unnamed_since TEXT               -- none: a body or version names it
  ) WITHOUT ROWID;
  CREATE INDEX blobs_by_unnamed ON blobs (unnamed_since) WHERE unnamed_since IS NOT NULL;

  -- Destroyed on purpose: a copy from elsewhere does not bring them back.
  CREATE TABLE destroyed_blobs (
    hash TEXT PRIMARY KEY,
    destroyed_at TEXT NOT NULL
  ) WITHOUT ROWID;

  -- Which blobs the texts of an item name, in the trash too.
  CREATE TABLE blob_refs (
    hash TEXT NOT NULL,
    item_id TEXT NOT NULL REFERENCES items (id) ON DELETE CASCADE,
    version_id TEXT REFERENCES item_versions (id) ON DELETE CASCADE  -- none: the item's body
  );
  CREATE INDEX blob_refs_by_hash ON blob_refs (hash);
  CREATE INDEX blob_refs_by_item ON blob_refs (item_id, version_id);
  CREATE INDEX blob_refs_by_version ON blob_refs (version_id) WHERE version_id IS NOT NULL;

  -- A version gets its text as a copy of the item's body, and loses it when it becomes the
  -- active one. What the text names goes with it.
  CREATE TRIGGER blob_refs_of_version AFTER UPDATE OF body ON item_versions BEGIN
    DELETE FROM blob_refs WHERE version_id = NEW.id;
    INSERT INTO blob_refs (hash, item_id, version_id)
      SELECT hash, item_id, NEW.id FROM blob_refs
      WHERE item_id = NEW.item_id AND version_id IS NULL AND NEW.body IS NOT NULL;
  END;
  `,
  `
  -- What fell due and no page has taken over yet, and what the user put off.
  CREATE TABLE reminders (
    item_id TEXT NOT NULL REFERENCES items (id) ON DELETE CASCADE,
    starts_at TEXT NOT NULL,         -- the occurrence of the item that it reminds of
    remind_at TEXT NOT NULL,
    PRIMARY KEY (item_id, starts_at)
  ) WITHOUT ROWID;

  -- A project of the demo workspace belongs to the user as soon as anything in it changes,
  -- by whatever way.
  CREATE TRIGGER demo_kept_by_new_item AFTER INSERT ON items BEGIN
    UPDATE project_origin SET origin = 'demo-kept' WHERE project_id = NEW.project_id;
  END;
  CREATE TRIGGER demo_kept_by_item AFTER UPDATE ON items BEGIN
    UPDATE project_origin SET origin = 'demo-kept' WHERE project_id IN (OLD.project_id, NEW.project_id);
  END;
  CREATE TRIGGER demo_kept_by_new_folder AFTER INSERT ON item_folders BEGIN
    UPDATE project_origin SET origin = 'demo-kept' WHERE project_id = NEW.project_id;
  END;
  CREATE TRIGGER demo_kept_by_folder AFTER UPDATE ON item_folders BEGIN
    UPDATE project_origin SET origin = 'demo-kept' WHERE project_id IN (OLD.project_id, NEW.project_id);
  END;
  CREATE TRIGGER demo_kept_by_deleted_folder AFTER DELETE ON item_folders BEGIN
    UPDATE project_origin SET origin = 'demo-kept' WHERE project_id = OLD.project_id;
  END;
  `,
  `
  -- The last place in a column or in a folder of the tree is asked for at each new item.
  CREATE INDEX items_by_board_rank ON items (project_id, status, board_rank)
    WHERE on_board = 1 AND deleted_at IS NULL;
  CREATE INDEX items_by_sidebar_rank ON items (project_id, sidebar_folder_id, sidebar_rank)
    WHERE on_board = 0 AND deleted_at IS NULL;
  `,
  `
  -- The index keeps no second copy of the texts: a saved page then costs half as much, in time
  -- and on the disk.
  CREATE VIRTUAL TABLE search_index USING fts5 (
    title, body, tokenize = 'unicode61 remove_diacritics 0', prefix = '2 3',
    content = '', contentless_delete = 1
  );
  INSERT INTO search_index (rowid, title, body) SELECT rowid, title, body FROM search_texts;
  DROP TABLE search_texts;
  `,
  `
  -- The calendar asks for what has a date after every change.
  CREATE INDEX items_scheduled ON items (project_id)
    WHERE deleted_at IS NULL AND (due_date IS NOT NULL OR scheduled_at IS NOT NULL);
  `,
  `
  -- Files attached to items, in the order of attaching. The content of a copy is a blob; a
  -- link leads to a file or folder outside the store.
  CREATE TABLE files (
    row INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    item_id TEXT REFERENCES items (id),  -- none: it is gone, but another text may show the file
    kind TEXT NOT NULL,              -- copy, link
    name TEXT NOT NULL,
    mime TEXT NOT NULL,
    size INTEGER NOT NULL,
    hash TEXT                        -- of a copy
  );
  CREATE INDEX files_by_item ON files (item_id);
  CREATE INDEX files_by_hash ON files (hash) WHERE hash IS NOT NULL;

  -- Where links lead. Known on this device only.
  CREATE TABLE file_bindings (
    file_id TEXT PRIMARY KEY REFERENCES files (id) ON DELETE CASCADE,
    path TEXT NOT NULL,
    size INTEGER NOT NULL,
    changed_at REAL NOT NULL         -- the file's own time when it was bound, in milliseconds
  ) WITHOUT ROWID;

  -- The files whose chips stand in the texts of an item, whichever item they were attached to.
  CREATE TABLE file_refs (
    file_id TEXT NOT NULL,
    item_id TEXT NOT NULL REFERENCES items (id) ON DELETE CASCADE,
    version_id TEXT REFERENCES item_versions (id) ON DELETE CASCADE  -- none: the item's body
  );
  CREATE INDEX file_refs_by_file ON file_refs (file_id);
  CREATE INDEX file_refs_by_item ON file_refs (item_id, version_id);
  CREATE INDEX file_refs_by_version ON file_refs (version_id) WHERE version_id IS NOT NULL;

  -- As with blob_refs.
  CREATE TRIGGER file_refs_of_version AFTER UPDATE OF body ON item_versions BEGIN
    DELETE FROM file_refs WHERE version_id = NEW.id;
    INSERT INTO file_refs (file_id, item_id, version_id)
      SELECT file_id, item_id, NEW.id FROM file_refs
      WHERE item_id = NEW.item_id AND version_id IS NULL AND NEW.body IS NOT NULL;
  END;

  -- Text that was moved takes its chips along: their files outlive the page they came from.
  CREATE TRIGGER files_outlive_item BEFORE DELETE ON items BEGIN
    UPDATE files SET item_id = (
      SELECT item_id FROM file_refs WHERE file_id = files.id AND item_id <> OLD.id
      ORDER BY version_id IS NOT NULL LIMIT 1
    ) WHERE item_id = OLD.id;
  END;

  -- Every blob that something needs.
  CREATE VIEW named_blobs AS
    SELECT hash FROM blob_refs UNION ALL SELECT hash FROM files WHERE hash IS NOT NULL;
  `,
  `
  -- A search reads the items in their order and tells by the index alone which ones it may show.
  DROP INDEX items_by_change;
  CREATE INDEX items_by_change
    ON items (updated_at DESC, id, project_id, type, body_format, locked, status)
    WHERE deleted_at IS NULL;
  CREATE INDEX items_by_creation ON items (created_at DESC) WHERE deleted_at IS NULL;

  -- What the search reads in attached files, made anew on each device. Files that only pages with
  -- a lock show have no rows here.
  CREATE TABLE file_texts (
    row INTEGER PRIMARY KEY,         -- names the part in file_index
    file_id TEXT NOT NULL REFERENCES files (id) ON DELETE CASCADE,
    part INTEGER NOT NULL,           -- long texts lie in several; each file has the first, 0
    hash TEXT,                       -- the content that was read; none: only the name is known
    text TEXT NOT NULL
  );
  CREATE UNIQUE INDEX file_texts_by_file ON file_texts (file_id, part);
  CREATE VIRTUAL TABLE file_index USING fts5 (
    name, text, tokenize = 'unicode61 remove_diacritics 0', prefix = '2 3',
    content = '', contentless_delete = 1
  );
  CREATE TRIGGER file_index_of_text AFTER DELETE ON file_texts BEGIN
    DELETE FROM file_index WHERE rowid = OLD.row;
  END;
  `,
  `
  -- The texts of older versions. Each is soon told by what it has over the one before it: years
  -- of changes to a page then take hardly more room than the page. The active version has none,
  -- its text is the item's.
  CREATE TABLE version_texts (
    version_id TEXT PRIMARY KEY REFERENCES item_versions (id) ON DELETE CASCADE,
    base_id TEXT REFERENCES version_texts (version_id),  -- none: the text is told whole
    depth INTEGER NOT NULL DEFAULT 0,  -- how many others it takes to read it
    text_key TEXT,                   -- once packed: the same for equal texts alone
    preview TEXT,                    -- once packed: JSON, what lists show of it
    content                          -- the text itself, or a BLOB once it is packed
  );
  CREATE INDEX version_texts_by_base ON version_texts (base_id) WHERE base_id IS NOT NULL;
  CREATE INDEX version_texts_to_pack ON version_texts (version_id) WHERE text_key IS NULL;
  INSERT INTO version_texts (version_id, content)
    SELECT id, body FROM item_versions WHERE body IS NOT NULL;
  DROP TRIGGER blob_refs_of_version;
  DROP TRIGGER file_refs_of_version;
  ALTER TABLE item_versions DROP COLUMN body;

  -- A version gets its text as a copy of the item's body, and loses it when it becomes the
  -- active one. What the text names goes with it.
  CREATE TRIGGER refs_of_version AFTER INSERT ON version_texts BEGIN
    INSERT INTO blob_refs (hash, item_id, version_id)
      SELECT hash, item_id, NEW.version_id FROM blob_refs
      WHERE version_id IS NULL
        AND item_id = (SELECT item_id FROM item_versions WHERE id = NEW.version_id);
    INSERT INTO file_refs (file_id, item_id, version_id)
      SELECT file_id, item_id, NEW.version_id FROM file_refs
      WHERE version_id IS NULL
        AND item_id = (SELECT item_id FROM item_versions WHERE id = NEW.version_id);
  END;
  CREATE TRIGGER refs_of_active_version AFTER DELETE ON version_texts BEGIN
    DELETE FROM blob_refs WHERE version_id = OLD.version_id;
    DELETE FROM file_refs WHERE version_id = OLD.version_id;
  END;
  `,
  `
  -- An attached file makes a project of the demo workspace the user's own, as any other change.
  CREATE TRIGGER demo_kept_by_new_file AFTER INSERT ON files BEGIN
    UPDATE project_origin SET origin = 'demo-kept'
    WHERE project_id = (SELECT project_id FROM items WHERE id = NEW.item_id);
  END;
  `,
  `
  -- What programs outside may do through the local servers. Known on this device only.

  -- The token of the capture channel: one row or none.
  CREATE TABLE capture_credential (
    epoch TEXT PRIMARY KEY,          -- a new one with each token
    token_hash TEXT NOT NULL
  ) WITHOUT ROWID;
  CREATE TABLE capture_grants (
    epoch TEXT NOT NULL REFERENCES capture_credential (epoch) ON DELETE CASCADE,
    project_id TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
    PRIMARY KEY (epoch, project_id)
  ) WITHOUT ROWID;
  CREATE INDEX capture_grants_by_project ON capture_grants (project_id);
  -- Requests that came with a key: sent again, they make nothing new.
  CREATE TABLE capture_keys (
    epoch TEXT NOT NULL REFERENCES capture_credential (epoch) ON DELETE CASCADE,
    key TEXT NOT NULL,
    request_hash TEXT NOT NULL,
    item_id TEXT NOT NULL,
    made_at TEXT NOT NULL,
    PRIMARY KEY (epoch, key)
  ) WITHOUT ROWID;

  -- Who did what.
  CREATE TABLE access_log (
    id INTEGER PRIMARY KEY,
    server TEXT NOT NULL,            -- capture, mcp
    ts TEXT NOT NULL,
    entry TEXT NOT NULL              -- JSON
  );
  CREATE INDEX access_log_by_server ON access_log (server, id);
  `,
  `
  -- What came from other programs, so that a later import of the same source brings only what is
  -- missing. Known on this device only.
  CREATE TABLE import_sources (
    id INTEGER PRIMARY KEY,
    path TEXT NOT NULL UNIQUE,       -- of the folder or file on this device
    project_id TEXT NOT NULL         -- what it became; the project can be gone
  );
  CREATE TABLE import_entries (
    source_id INTEGER NOT NULL REFERENCES import_sources (id) ON DELETE CASCADE,
    path TEXT NOT NULL,              -- inside the source
    item_id TEXT NOT NULL,           -- of a page, known before it is there: others link to it
    is_written INTEGER NOT NULL,     -- 1: it was there; its user can have deleted it since
    PRIMARY KEY (source_id, path)
  ) WITHOUT ROWID;
  `,
  `
  -- Conversations with the assistant, by the key that names each.
  CREATE TABLE chat_messages (
    row INTEGER PRIMARY KEY,         -- their order
    chat_key TEXT NOT NULL,
    role TEXT NOT NULL,              -- user, assistant
    timestamp TEXT NOT NULL,
    content TEXT NOT NULL,
    sources TEXT,                    -- JSON list of items; none: nobody knows what it rests on
    details TEXT NOT NULL            -- JSON: proposals that wait, steps, a refusal
  );
  CREATE INDEX chat_messages_by_key ON chat_messages (chat_key, row);

  -- The sources once more, to find the answers that a lock or a deletion hides.
  CREATE TABLE chat_sources (
    item_id TEXT NOT NULL,
    message INTEGER NOT NULL REFERENCES chat_messages (row) ON DELETE CASCADE,
    PRIMARY KEY (item_id, message)
  ) WITHOUT ROWID;
  CREATE INDEX chat_sources_by_message ON chat_sources (message);

  CREATE TABLE chat_modes (
    chat_key TEXT PRIMARY KEY,
    mode TEXT NOT NULL
  ) WITHOUT ROWID;

  -- What the assistant proposed. An applied one leaves its id, so that it is never applied again.
  CREATE TABLE proposals (
    id TEXT PRIMARY KEY,
    record TEXT                      -- JSON; none: it was applied
  ) WITHOUT ROWID;
  `,
  `
  -- Sync (docs/sync.md). This device in its fleet: one row, or none before sync is set up.
  CREATE TABLE sync_self (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    node TEXT NOT NULL,
    signing_key BLOB NOT NULL,
    last_stamp TEXT NOT NULL DEFAULT '',  -- the greatest that it made or read
    last_mark INTEGER NOT NULL DEFAULT 0,
    looked_at INTEGER NOT NULL DEFAULT 0
  );

  -- What changed since stamps were last given.
  CREATE TABLE sync_changes (
    row INTEGER PRIMARY KEY,
    record TEXT NOT NULL,
    fields TEXT NOT NULL,            -- their names; *: it is new; +: it was there before sync; -: it is gone
    changed_at INTEGER NOT NULL DEFAULT (CAST(unixepoch('now', 'subsec') * 1000 AS INTEGER))
  );
  CREATE INDEX sync_changes_by_record ON sync_changes (record);
  -- Whoever types for hours while nothing is exchanged leaves one note.
  CREATE TRIGGER sync_changed_again AFTER INSERT ON sync_changes BEGIN
    DELETE FROM sync_changes
    WHERE record = NEW.record AND fields = NEW.fields AND row < NEW.row;
  END;

  -- Items, projects and the like as records: "item/n_…".
  CREATE TABLE sync_records (
    id TEXT PRIMARY KEY,
    state TEXT NOT NULL,             -- JSON: stamps, and the values that no table of their own holds
    is_written_here INTEGER NOT NULL DEFAULT 0,
    lost_from TEXT,                  -- set: a text that lost a conflict, of this record
    waits_for TEXT,                  -- the record without which it can't be shown as it should
    is_unsettled INTEGER NOT NULL DEFAULT 0,  -- how it is shown depends on what others do
    lock_key TEXT,                   -- under which a locked page came from another device
    home TEXT,                       -- the device in whose log this state lies
    segment TEXT,                    -- where it lies there, when that is this device
    length INTEGER NOT NULL DEFAULT 0,
    mark INTEGER                     -- set: it has to go up; a newer change has a greater one
  );
  CREATE INDEX sync_records_mark ON sync_records (mark) WHERE mark IS NOT NULL;
  CREATE INDEX sync_records_home ON sync_records (home, segment, mark, length);
  CREATE INDEX sync_records_lost ON sync_records (lost_from) WHERE lost_from IS NOT NULL;
  CREATE INDEX sync_records_waiting ON sync_records (waits_for) WHERE waits_for IS NOT NULL;
  CREATE INDEX sync_records_unsettled ON sync_records (is_unsettled) WHERE is_unsettled;

  -- Under which locked pages of other devices came, once their password was given here.
  CREATE TABLE sync_lock_keys (
    name TEXT PRIMARY KEY,
    key BLOB NOT NULL
  ) WITHOUT ROWID;

  -- Pages that were written on two devices at once.
  CREATE TABLE sync_conflicts (
    version_id TEXT PRIMARY KEY,     -- what didn't become the page's text
    item_id TEXT NOT NULL,           -- it can be gone
    node TEXT NOT NULL,              -- the device that wrote it
    created_at TEXT NOT NULL,
    resolved_at TEXT
  ) WITHOUT ROWID;

  -- Its own heads, written down before they go out.
  CREATE TABLE sync_own_heads (
    number INTEGER PRIMARY KEY,
    name TEXT NOT NULL,
    last_stamp TEXT NOT NULL,
    is_confirmed INTEGER NOT NULL DEFAULT 0
  );
  -- Its own files in the storage.
  CREATE TABLE sync_own_segments (
    name TEXT PRIMARY KEY,
    length INTEGER NOT NULL,
    hash TEXT NOT NULL,
    content_length INTEGER NOT NULL,
    unnamed_since INTEGER            -- no head names it any more
  );
  -- The heads of the others, as last read.
  CREATE TABLE sync_read_heads (
    node TEXT PRIMARY KEY,
    number INTEGER NOT NULL DEFAULT 0,
    name TEXT NOT NULL DEFAULT '',
    time INTEGER,                    -- by that device's clock; none: it is no member any more
    is_whole INTEGER NOT NULL DEFAULT 0,
    is_told INTEGER NOT NULL DEFAULT 0,  -- a head of this device named it
    late_since INTEGER,              -- something that it names doesn't arrive
    old_since INTEGER                -- an older head than this one lies there
  );
  CREATE TABLE sync_read_segments (
    node TEXT NOT NULL,
    name TEXT NOT NULL,
    PRIMARY KEY (node, name)
  ) WITHOUT ROWID;

  -- Whoever changes one of these tables need not know of sync.
  CREATE TRIGGER sync_new_item AFTER INSERT ON items WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('item/' || NEW.id, '*');
  END;
  CREATE TRIGGER sync_item AFTER UPDATE ON items WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields)
      SELECT 'item/' || NEW.id, fields FROM (SELECT concat_ws(' ',
        IIF(NEW.title IS NOT OLD.title, 'title', NULL),
        IIF(NEW.body_format IS NOT OLD.body_format, 'text', NULL),
        IIF((NEW.project_id, NEW.sidebar_folder_id, NEW.slug)
          IS NOT (OLD.project_id, OLD.sidebar_folder_id, OLD.slug), 'place', NULL),
        IIF(NEW.status IS NOT OLD.status, 'status', NULL),
        IIF(NEW.priority IS NOT OLD.priority, 'priority', NULL),
        IIF((NEW.due_date, NEW.due_end_date, NEW.scheduled_at, NEW.scheduled_end_at, NEW.all_day, NEW.recurrence)
          IS NOT (OLD.due_date, OLD.due_end_date, OLD.scheduled_at, OLD.scheduled_end_at, OLD.all_day, OLD.recurrence),
          'schedule', NULL),
        IIF(NEW.on_board IS NOT OLD.on_board, 'on_board', NULL),
        IIF(NEW.labels IS NOT OLD.labels, 'labels', NULL),
        IIF(NEW.checklist IS NOT OLD.checklist, 'checklist', NULL),
        IIF(NEW.board_rank IS NOT OLD.board_rank, 'board_rank', NULL),
        IIF(NEW.sidebar_rank IS NOT OLD.sidebar_rank, 'sidebar_rank', NULL),
        IIF(NEW.sidebar_sort_order IS NOT OLD.sidebar_sort_order, 'sidebar_sort_order', NULL),
        IIF((NEW.base_font_size_px, NEW.layout_width)
          IS NOT (OLD.base_font_size_px, OLD.layout_width), 'look', NULL),
        IIF((NEW.language, NEW.lang_pinned) IS NOT (OLD.language, OLD.lang_pinned), 'language', NULL),
        IIF(NEW.locked IS NOT OLD.locked, 'locked', NULL),
        IIF(NEW.deleted_at IS NOT OLD.deleted_at, 'trash', NULL),
        IIF(NEW.updated_at IS NOT OLD.updated_at, 'updated_at', NULL)
      ) AS fields) WHERE fields <> '';
  END;
  CREATE TRIGGER sync_item_text AFTER UPDATE ON item_bodies
  WHEN NEW.body IS NOT OLD.body AND EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('item/' || NEW.item_id, 'text');
  END;
  CREATE TRIGGER sync_gone_item AFTER DELETE ON items WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('item/' || OLD.id, '-');
  END;

  CREATE TRIGGER sync_new_project AFTER INSERT ON projects WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('project/' || NEW.id, '*');
  END;
  CREATE TRIGGER sync_project AFTER UPDATE ON projects WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields)
      SELECT 'project/' || NEW.id, fields FROM (SELECT concat_ws(' ',
        IIF(NEW.name IS NOT OLD.name, 'name', NULL),
        IIF((NEW.goal, NEW.body) IS NOT (OLD.goal, OLD.body), 'text', NULL),
        IIF(NEW.status IS NOT OLD.status, 'status', NULL),
        IIF((NEW.color, NEW.icon) IS NOT (OLD.color, OLD.icon), 'look', NULL),
        IIF(NEW.due IS NOT OLD.due, 'due', NULL),
        IIF(NEW.folder_id IS NOT OLD.folder_id, 'place', NULL),
        IIF(NEW.sort_order IS NOT OLD.sort_order, 'sort_order', NULL),
        IIF(NEW.label_palette IS NOT OLD.label_palette, 'label_palette', NULL),
        IIF(NEW.updated_at IS NOT OLD.updated_at, 'updated_at', NULL)
      ) AS fields) WHERE fields <> '';
  END;
  CREATE TRIGGER sync_gone_project AFTER DELETE ON projects WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('project/' || OLD.id, '-');
  END;

  CREATE TRIGGER sync_new_folder AFTER INSERT ON folders WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('folder/' || NEW.id, '*');
  END;
  CREATE TRIGGER sync_folder AFTER UPDATE ON folders WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields)
      SELECT 'folder/' || NEW.id, fields FROM (SELECT concat_ws(' ',
        IIF(NEW.name IS NOT OLD.name, 'name', NULL),
        IIF(NEW.parent_id IS NOT OLD.parent_id, 'place', NULL),
        IIF(NEW.sort_order IS NOT OLD.sort_order, 'sort_order', NULL)
      ) AS fields) WHERE fields <> '';
  END;
  CREATE TRIGGER sync_gone_folder AFTER DELETE ON folders WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('folder/' || OLD.id, '-');
  END;

  CREATE TRIGGER sync_new_item_folder AFTER INSERT ON item_folders
  WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('item-folder/' || NEW.id, '*');
  END;
  CREATE TRIGGER sync_item_folder AFTER UPDATE ON item_folders
  WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields)
      SELECT 'item-folder/' || NEW.id, fields FROM (SELECT concat_ws(' ',
        IIF(NEW.name IS NOT OLD.name, 'name', NULL),
        IIF((NEW.project_id, NEW.parent_id) IS NOT (OLD.project_id, OLD.parent_id), 'place', NULL),
        IIF(NEW.sort_order IS NOT OLD.sort_order, 'sort_order', NULL)
      ) AS fields) WHERE fields <> '';
  END;
  CREATE TRIGGER sync_gone_item_folder AFTER DELETE ON item_folders
  WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('item-folder/' || OLD.id, '-');
  END;

  CREATE TRIGGER sync_new_template AFTER INSERT ON templates WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('template/' || NEW.id, '*');
  END;
  CREATE TRIGGER sync_template AFTER UPDATE ON templates WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields)
      SELECT 'template/' || NEW.id, fields FROM (SELECT concat_ws(' ',
        IIF(NEW.name IS NOT OLD.name, 'name', NULL),
        IIF(NEW.body IS NOT OLD.body, 'text', NULL)
      ) AS fields) WHERE fields <> '';
  END;
  CREATE TRIGGER sync_gone_template AFTER DELETE ON templates WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('template/' || OLD.id, '-');
  END;

  -- A file that goes with its item isn't deleted: it is there again if the item comes back.
  CREATE TRIGGER sync_new_file AFTER INSERT ON files WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('file/' || NEW.id, '*');
  END;
  CREATE TRIGGER sync_file AFTER UPDATE ON files WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields)
      SELECT 'file/' || NEW.id, fields FROM (SELECT concat_ws(' ',
        IIF(NEW.item_id IS NOT OLD.item_id AND NEW.item_id IS NOT NULL, 'place', NULL),
        IIF(NEW.name IS NOT OLD.name, 'name', NULL),
        IIF((NEW.kind, NEW.mime, NEW.size, NEW.hash) IS NOT (OLD.kind, OLD.mime, OLD.size, OLD.hash),
          'content', NULL)
      ) AS fields) WHERE fields <> '';
  END;
  CREATE TRIGGER sync_gone_file AFTER DELETE ON files
  WHEN OLD.item_id IS NOT NULL AND EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('file/' || OLD.id, '-');
  END;

  -- The settings of the board. Each space, project and so on in them is a field.
  CREATE TRIGGER sync_new_setting AFTER INSERT ON store_settings
  WHEN NEW.key IN ('kanbanBySpace', 'kanbanColumnsByProject', 'priorities')
    AND EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('setting/' || NEW.key, '*');
  END;
  CREATE TRIGGER sync_setting AFTER UPDATE ON store_settings
  WHEN NEW.key IN ('kanbanBySpace', 'kanbanColumnsByProject', 'priorities')
    AND EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('setting/' || NEW.key, '*');
  END;
  CREATE TRIGGER sync_gone_setting AFTER DELETE ON store_settings
  WHEN OLD.key IN ('kanbanBySpace', 'kanbanColumnsByProject', 'priorities')
    AND EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields) VALUES ('setting/' || OLD.key, '-');
  END;
  `,
  `
  -- The fleet that this device belongs to (docs/sync.md: Keys).
  CREATE TABLE sync_fleet (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    fleet TEXT NOT NULL,
    heard_revoked TEXT NOT NULL DEFAULT '[]'  -- additions that others call revoked in heads that this device can't open
  );
  CREATE TABLE sync_statements (
    id TEXT PRIMARY KEY,
    text TEXT NOT NULL,
    signature TEXT NOT NULL
  ) WITHOUT ROWID;
  CREATE TABLE sync_fleet_keys (
    key TEXT PRIMARY KEY,
    number INTEGER NOT NULL,
    without TEXT NOT NULL
  ) WITHOUT ROWID;
  -- A fleet whose founding didn't come to its end.
  CREATE TABLE sync_founding (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    secret BLOB NOT NULL,
    text TEXT NOT NULL,
    signature TEXT NOT NULL
  );
  -- This device's own request to join a fleet.
  CREATE TABLE sync_joining (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    request TEXT NOT NULL,
    fleet TEXT NOT NULL,
    secret BLOB NOT NULL,
    random TEXT NOT NULL,
    asked_at INTEGER NOT NULL,
    answer TEXT,                     -- the first that came; none other counts
    is_applied INTEGER NOT NULL DEFAULT 0
  );
  -- Requests of other devices.
  CREATE TABLE sync_requests (
    request TEXT PRIMARY KEY,
    seen_at INTEGER NOT NULL,
    answer BLOB,                     -- the file, when this device made it
    code TEXT,                       -- that the other device shows, once it revealed its keys
    revealed TEXT,
    approval BLOB,                   -- the file that lets it in
    is_closed INTEGER NOT NULL DEFAULT 0,
    is_withdrawn INTEGER NOT NULL DEFAULT 0
  ) WITHOUT ROWID;
  `,
  `
  -- Where this device exchanges with the others, and what proves who asks there.
  CREATE TABLE sync_storage (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    choice TEXT NOT NULL,            -- JSON
    conditional_writes INTEGER NOT NULL DEFAULT 0,
    pushed_at TEXT,
    pulled_at TEXT,
    blobs_looked_at INTEGER NOT NULL DEFAULT 0
  );
  -- What is known of attachments there. Records that name one wait until it has gone up.
  CREATE TABLE sync_blobs (
    hash TEXT PRIMARY KEY,
    state TEXT NOT NULL DEFAULT 'wanted',  -- wanted, stored, or missing: it isn't here either
    size INTEGER,
    parts_left INTEGER               -- that still have to go up
  ) WITHOUT ROWID;
  CREATE INDEX sync_blobs_wanted ON sync_blobs (size) WHERE state = 'wanted';
  -- By their names there: those that no record here names.
  CREATE TABLE sync_unnamed_blobs (
    name TEXT PRIMARY KEY,
    since INTEGER NOT NULL
  ) WITHOUT ROWID;
  -- What is wrong with other devices.
  CREATE TABLE sync_notices (
    node TEXT NOT NULL,
    kind TEXT NOT NULL,              -- newer: of a newer program; missed: others have read more of it
    since INTEGER NOT NULL,
    PRIMARY KEY (node, kind)
  ) WITHOUT ROWID;
  `,
  `
  -- By this device's clock: the others were found silent, and have been since.
  ALTER TABLE sync_self ADD COLUMN alone_since INTEGER;
  -- Set as long as records still name the id that this device had before, with its last stamp that
  -- no other device made too.
  ALTER TABLE sync_self ADD COLUMN former_node TEXT;
  ALTER TABLE sync_self ADD COLUMN former_since TEXT;
  `,
  `
  -- What pages said when they were last exchanged: what was written in them at once is merged by it.
  CREATE TABLE sync_texts (
    item_id TEXT NOT NULL REFERENCES items (id) ON DELETE CASCADE,
    stamp TEXT NOT NULL,
    seen TEXT NOT NULL,              -- JSON: the stamps of the edits that went into it
    body_format TEXT NOT NULL,
    kept_at INTEGER NOT NULL DEFAULT (CAST(unixepoch('now', 'subsec') * 1000 AS INTEGER)),
    body TEXT NOT NULL,
    PRIMARY KEY (item_id, stamp)
  );
  -- Before the change is noted: until then the record's state is that of the old text.
  CREATE TRIGGER sync_earlier_text BEFORE UPDATE ON item_bodies
  WHEN EXISTS (SELECT 1 FROM sync_self) AND octet_length(OLD.body) < 1000000
    AND NEW.body IS NOT OLD.body AND NOT EXISTS (
      SELECT 1 FROM sync_changes WHERE record = 'item/' || OLD.item_id
        AND (fields = '*' OR ' ' || fields || ' ' LIKE '% text %'))
  BEGIN
    INSERT INTO sync_texts (item_id, stamp, seen, body_format, body)
      SELECT OLD.item_id, state ->> '$.live.text.stamp', state -> '$.live.text.seen', body_format, OLD.body
      FROM sync_records JOIN items ON items.id = OLD.item_id
      WHERE sync_records.id = 'item/' || OLD.item_id AND state ->> '$.live.text.stamp' IS NOT NULL
        AND type <> 'diagram' AND NOT locked
      ON CONFLICT (item_id, stamp) DO UPDATE SET seen = excluded.seen;
    DELETE FROM sync_texts WHERE item_id = OLD.item_id AND stamp NOT IN (
      SELECT stamp FROM sync_texts WHERE item_id = OLD.item_id ORDER BY stamp DESC LIMIT 20);
  END;
  CREATE TRIGGER sync_locked_text AFTER UPDATE OF locked ON items WHEN NEW.locked BEGIN
    DELETE FROM sync_texts WHERE item_id = NEW.id;
  END;
  `,
  `
  -- Attachments that records here name, and that lie in the storage but can't be read.
  CREATE TABLE sync_unreadable_blobs (
    hash TEXT PRIMARY KEY,
    first_at INTEGER NOT NULL,       -- when it was tried
    last_at INTEGER NOT NULL
  ) WITHOUT ROWID;
  -- What has come of those that were cut off: contents of their own, by their hashes.
  CREATE TABLE sync_begun_blobs (
    hash TEXT PRIMARY KEY,
    start TEXT NOT NULL,
    kept_at TEXT NOT NULL
  ) WITHOUT ROWID;
  -- One more state, spoiled: it lies there, and another device can't read it. When it began to go
  -- up again for that, and how often.
  ALTER TABLE sync_blobs ADD COLUMN spoiled_at INTEGER;
  ALTER TABLE sync_blobs ADD COLUMN spoiled_times INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE sync_read_heads ADD COLUMN spoiled TEXT NOT NULL DEFAULT '[]';  -- JSON: its segments that are there and can't be read
  ALTER TABLE sync_own_segments ADD COLUMN is_spoiled INTEGER NOT NULL DEFAULT 0;  -- so says another device
  DROP INDEX sync_blobs_wanted;
  CREATE INDEX sync_blobs_to_go ON sync_blobs (size) WHERE state IN ('wanted', 'spoiled');
  `,
  `
  -- The key of the page locks as this device last gave it to the others.
  ALTER TABLE sync_self ADD COLUMN given_lock_key TEXT;
  `,
  `
  -- What a project or folder said when it was deleted: it can come back.
  ALTER TABLE sync_changes ADD COLUMN last_values TEXT;
  DROP TRIGGER sync_gone_project;
  CREATE TRIGGER sync_gone_project AFTER DELETE ON projects WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields, last_values)
      VALUES ('project/' || OLD.id, '-', json_object(
        'name', OLD.name, 'status', OLD.status, 'color', OLD.color, 'icon', OLD.icon, 'due', OLD.due,
        'folder_id', OLD.folder_id, 'sort_order', OLD.sort_order, 'label_palette', OLD.label_palette,
        'created_at', OLD.created_at, 'updated_at', OLD.updated_at, 'goal', OLD.goal, 'body', OLD.body));
  END;
  DROP TRIGGER sync_gone_folder;
  CREATE TRIGGER sync_gone_folder AFTER DELETE ON folders WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields, last_values)
      VALUES ('folder/' || OLD.id, '-', json_object(
        'name', OLD.name, 'parent_id', OLD.parent_id, 'sort_order', OLD.sort_order));
  END;
  DROP TRIGGER sync_gone_item_folder;
  CREATE TRIGGER sync_gone_item_folder AFTER DELETE ON item_folders WHEN EXISTS (SELECT 1 FROM sync_self) BEGIN
    INSERT INTO sync_changes (record, fields, last_values)
      VALUES ('item-folder/' || OLD.id, '-', json_object(
        'name', OLD.name, 'project_id', OLD.project_id, 'parent_id', OLD.parent_id,
        'sort_order', OLD.sort_order));
  END;
  `,
  `
  -- Versions of pages that another device locked, where this store has no password.
  CREATE TABLE sealed_versions (
    version_id TEXT PRIMARY KEY REFERENCES item_versions (id) ON DELETE CASCADE,
    item_id TEXT NOT NULL,
    since TEXT NOT NULL,             -- names the lock
    under TEXT NOT NULL,             -- and the key of the device that locked it
    letter TEXT NOT NULL             -- JSON: what the version holds, for whoever opens that
  ) WITHOUT ROWID;
  CREATE INDEX items_locked ON items (id, locked) WHERE locked;
  `,
  `
  -- When this device learned it; 0: long ago.
  ALTER TABLE sync_statements ADD COLUMN heard_at INTEGER NOT NULL DEFAULT 0;
  `,
  `
  -- Deleted projects of which pages lie in the trash: they come back with them.
  CREATE TABLE deleted_projects (
    id TEXT PRIMARY KEY,
    project TEXT NOT NULL,           -- JSON: its row
    columns TEXT                     -- JSON: the columns chosen for its board; none: all
  ) WITHOUT ROWID;
  `,
  `
  -- Each start asks in which conversations a proposal waits, and few messages hold one.
  CREATE INDEX chat_messages_with_proposals ON chat_messages (chat_key)
    WHERE json_array_length(details, '$.pendingActions') > 0;
  `,
  `
  CREATE TABLE trash_since (
    item_id TEXT PRIMARY KEY REFERENCES items (id) ON DELETE CASCADE,
    deleted_at TEXT NOT NULL,        -- as in \`items\`; another one there: it was deleted anew
    since INTEGER NOT NULL           -- by the time that never goes back: \`lastingTime\`
  ) WITHOUT ROWID;
  INSERT INTO trash_since
    SELECT id, deleted_at, coalesce(unixepoch(max(deleted_at, updated_at)), 0) * 1000
    FROM items WHERE deleted_at IS NOT NULL;
  `,
  `
  -- Drawings are put together as texts are.
  DROP TRIGGER sync_earlier_text;
  CREATE TRIGGER sync_earlier_text BEFORE UPDATE ON item_bodies
  WHEN EXISTS (SELECT 1 FROM sync_self) AND octet_length(OLD.body) < 1000000
    AND NEW.body IS NOT OLD.body AND NOT EXISTS (
      SELECT 1 FROM sync_changes WHERE record = 'item/' || OLD.item_id
        AND (fields = '*' OR ' ' || fields || ' ' LIKE '% text %'))
  BEGIN
    INSERT INTO sync_texts (item_id, stamp, seen, body_format, body)
      SELECT OLD.item_id, state ->> '$.live.text.stamp', state -> '$.live.text.seen', body_format, OLD.body
      FROM sync_records JOIN items ON items.id = OLD.item_id
      WHERE sync_records.id = 'item/' || OLD.item_id AND state ->> '$.live.text.stamp' IS NOT NULL
        AND NOT locked
      ON CONFLICT (item_id, stamp) DO UPDATE SET seen = excluded.seen;
    DELETE FROM sync_texts WHERE item_id = OLD.item_id AND stamp NOT IN (
      SELECT stamp FROM sync_texts WHERE item_id = OLD.item_id ORDER BY stamp DESC LIMIT 20);
  END;
  `,
  `
  -- From what stored pictures a picture was cut, or drawn over.
  CREATE TABLE blob_sources (
    hash TEXT NOT NULL,
    source TEXT NOT NULL,
    PRIMARY KEY (hash, source)
  ) WITHOUT ROWID;
  CREATE INDEX blob_sources_by_source ON blob_sources (source);
  `,
  `
  -- Which of them stay is decided where the texts are put together.
  DROP TRIGGER sync_earlier_text;
  CREATE TRIGGER sync_earlier_text BEFORE UPDATE ON item_bodies
  WHEN EXISTS (SELECT 1 FROM sync_self) AND octet_length(OLD.body) < 1000000
    AND NEW.body IS NOT OLD.body AND NOT EXISTS (
      SELECT 1 FROM sync_changes WHERE record = 'item/' || OLD.item_id
        AND (fields = '*' OR ' ' || fields || ' ' LIKE '% text %'))
  BEGIN
    INSERT INTO sync_texts (item_id, stamp, seen, body_format, body)
      SELECT OLD.item_id, state ->> '$.live.text.stamp', state -> '$.live.text.seen', body_format, OLD.body
      FROM sync_records JOIN items ON items.id = OLD.item_id
      WHERE sync_records.id = 'item/' || OLD.item_id AND state ->> '$.live.text.stamp' IS NOT NULL
        AND NOT locked
      ON CONFLICT (item_id, stamp) DO UPDATE SET seen = excluded.seen;
  END;
  `,
  `
  -- Lists as they were before somebody changed them: a device with an older program has begun from one.
  CREATE TABLE sync_lists (
    record TEXT NOT NULL,
    field TEXT NOT NULL,
    stamp TEXT NOT NULL,
    entries TEXT NOT NULL,           -- JSON: [id, entry] in their order
    stamps TEXT NOT NULL,            -- JSON: those of its entries
    kept_at INTEGER NOT NULL DEFAULT (CAST(unixepoch('now', 'subsec') * 1000 AS INTEGER)),
    PRIMARY KEY (record, field, stamp)
  ) WITHOUT ROWID;
  CREATE TRIGGER sync_locked_lists AFTER UPDATE OF locked ON items WHEN NEW.locked BEGIN
    DELETE FROM sync_lists WHERE record = 'item/' || NEW.id;
  END;
  -- What is changed in a list shows by how it was: so records keep them from now on.
  UPDATE sync_records SET state = json_insert(state,
      '$.live.values.checklist', json_object('checklist', checklist),
      '$.live.values.labels', json_object('labels', labels))
    FROM items WHERE sync_records.id = 'item/' || items.id
      AND (checklist <> '[]' OR labels <> '[]') AND state -> '$.live' <> 'null'
      AND NOT EXISTS (SELECT 1 FROM sync_changes WHERE record = sync_records.id);
  `,
  `
  -- Texts that other devices hide are counted from now on. Those of before count once: not all of them
  -- had left the file.
  DELETE FROM meta WHERE key = 'pages-left-out';
  INSERT INTO meta (key, value)
    SELECT 'texts-sealed', 1 FROM sync_self WHERE EXISTS (SELECT 1 FROM items WHERE locked);
  `,
  `
  -- Other devices learn of them, as of all that has an id.
  ALTER TABLE destroyed_blobs RENAME COLUMN hash TO id;
  `,
  `
  -- Words are found without the signs in them that nobody types. Those of before come anew.
  INSERT INTO meta (key, value)
    SELECT 'words-to-renew', json_group_array(row) FROM items LEFT JOIN item_bodies ON item_id = id
    WHERE title || ifnull(body, '') GLOB '*[' || char(173, 768, 769, 8203, 8288, 65279) || ']*'
    HAVING count(*) > 0;
  -- Of files there can be gigabytes: looking at them is left for later.
  INSERT INTO meta (key, value)
    SELECT 'file-words-to-renew', max(row) FROM file_texts HAVING count(*) > 0;
  `,
  `
  -- A deleted item hides the answers about it alone. Of those of before nobody knows what they were about.
  ALTER TABLE chat_sources ADD COLUMN is_subject INTEGER NOT NULL DEFAULT 1;
  -- What rests on a locked page is hidden without it, too.
  CREATE TRIGGER chat_locked_gone AFTER DELETE ON items WHEN OLD.locked BEGIN
    UPDATE chat_sources SET is_subject = 1 WHERE item_id = OLD.id;
  END;
  `,
  `
  -- What stands in checklists is found as well. That of before comes with the words that wait already.
  INSERT OR REPLACE INTO meta (key, value)
    SELECT 'words-to-renew', json_group_array(row) FROM (
      SELECT row FROM items WHERE checklist <> '[]' AND NOT locked
      UNION SELECT waiting.value FROM meta, json_each(meta.value) AS waiting WHERE meta.key = 'words-to-renew'
    ) HAVING count(*) > 0;
  `,
  `
  -- Words with marks on their letters are found without them. Which texts have such, is seen later.
  INSERT OR REPLACE INTO meta (key, value)
    SELECT 'last-item-to-renew', max(row) FROM items HAVING count(*) > 0;
  INSERT OR REPLACE INTO meta (key, value)
    SELECT 'file-words-to-renew', max(row) FROM file_texts HAVING count(*) > 0;
  `,
  `
  -- They come back with their folders, too.
  ALTER TABLE deleted_projects ADD COLUMN folders TEXT;  -- JSON: the rows of them
  `,
  `
  -- Records as another device sent them, which wait until those who wrote in the page have put their
  -- texts together.
  CREATE TABLE sync_put_off (
    record TEXT NOT NULL,
    stamp TEXT NOT NULL,             -- that of the text
    node TEXT NOT NULL,
    state TEXT NOT NULL,
    at INTEGER NOT NULL,
    PRIMARY KEY (record, stamp)
  ) WITHOUT ROWID;
  `,
  `
  -- What a drawing was put together from needs no pictures: without them it is short enough to be kept.
  DROP TRIGGER sync_earlier_text;
  CREATE TRIGGER sync_earlier_text BEFORE UPDATE ON item_bodies
  WHEN EXISTS (SELECT 1 FROM sync_self) AND NEW.body IS NOT OLD.body AND NOT EXISTS (
    SELECT 1 FROM sync_changes WHERE record = 'item/' || OLD.item_id
      AND (fields = '*' OR ' ' || fields || ' ' LIKE '% text %'))
  BEGIN
    INSERT INTO sync_texts (item_id, stamp, seen, body_format, body)
      SELECT * FROM (
        SELECT OLD.item_id, state ->> '$.live.text.stamp' AS stamp, state -> '$.live.text.seen', body_format,
          IIF(type = 'diagram' AND octet_length(OLD.body) >= 1000000,
            substr(OLD.body, 1, instr(OLD.body, char(10) || '  "files": {')) ||
              concat_ws(char(10), '  "files": {}', '}', '\`\`\`'), OLD.body) AS body
        FROM sync_records JOIN items ON items.id = OLD.item_id
        WHERE sync_records.id = 'item/' || OLD.item_id AND NOT locked
      ) WHERE stamp IS NOT NULL AND octet_length(body) < 1000000
      ON CONFLICT (item_id, stamp) DO UPDATE SET seen = excluded.seen;
  END;
  `,
  `
  -- More is read in documents than was: notes and comments, and words that a line parts. And what came from
  -- another device before its content did counted as read. All of them are read again.
  UPDATE file_texts SET hash = NULL WHERE part = 0 AND (text = '' OR file_id IN (
    SELECT id FROM files WHERE name LIKE '%.docx' OR name LIKE '%.pdf'));
  `,
  `
  -- Raised and lowered figures are found as others are. Which texts have such, is seen later.
  INSERT OR REPLACE INTO meta (key, value)
    SELECT 'last-item-to-renew', max(row) FROM items HAVING count(*) > 0;
  INSERT OR REPLACE INTO meta (key, value)
    SELECT 'file-words-to-renew', max(row) FROM file_texts HAVING count(*) > 0;
  `,
  `
  -- What stands in the place of a text that gave way, 'later' or 'restored', until the user has read of it.
  ALTER TABLE sync_conflicts ADD COLUMN unread TEXT;
  `,
  `
  -- A drawing knows the pages that show it. In those of before, each piece behind the first begins with an id.
  INSERT OR IGNORE INTO item_links (source_id, project_id, target)
    SELECT item_id, '', substr(value, 1, instr(value, '"') - 1)
    FROM item_bodies, json_each('[' || replace(json_quote(body), ' data-diagram-id=\\"', '","') || ']')
    WHERE instr(body, ' data-diagram-id="d_') > 0 AND key > 0 AND value GLOB 'd_*"*';
  `,
]
