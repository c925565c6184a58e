/** The steps that build the backend's database. Files of users hold them: only ever add steps. */
export const schemaSteps = [
  `
  create table users (
    id integer primary key,
    name text not null unique,
    password_hash text,
    default_profile_id integer
  );
  create table profiles (
    id integer primary key,
    user_id integer not null references users (id) on delete cascade,
    name text not null,
    description text not null,
    options text not null,
    state text not null
  );
  create table web_sessions (
    uuid text primary key,
    user_id integer not null references users (id) on delete cascade,
    profile_id integer not null references profiles (id) on delete cascade
  );
  create table folders (
    id integer primary key autoincrement,
    profile_id integer references profiles (id) on delete cascade,
    parent_id integer references folders (id) on delete restrict,
    caption text not null,
    settings text not null default '{}',
    position real not null default 0
  );
  create index folders_by_parent on folders (parent_id, position);
  create table connections (
    id integer primary key autoincrement,
    profile_id integer not null references profiles (id) on delete cascade,
    folder_id integer not null references folders (id) on delete restrict,
    db_type text not null,
    caption text not null,
    description text not null,
    options text not null,
    settings text not null,
    tags text,
    position real not null default 0
  );
  create index connections_by_folder on connections (profile_id, folder_id, position);
  create table connection_tags (
    profile_id integer primary key references profiles (id) on delete cascade,
    tags text not null
  );
  create table credentials (
    user_id integer not null references users (id) on delete cascade,
    url text not null,
    secret blob not null,
    primary key (user_id, url)
  );
  create table server_status_cache (
    connection_id integer not null references connections (id) on delete cascade,
    endpoint_fingerprint text not null,
    sysvars text not null,
    updated_at text not null,
    primary key (connection_id, endpoint_fingerprint)
  );
  create table execution_history (
    id integer primary key autoincrement,
    profile_id integer not null references profiles (id) on delete cascade,
    connection_id integer not null references connections (id) on delete cascade,
    code text not null,
    language_id text not null,
    executed_at text not null
  );
  create index execution_history_newest on execution_history (profile_id, connection_id, id);

  insert into users (id, name, default_profile_id) values (1, 'LocalAdministrator', 1);
  insert into profiles (id, user_id, name, description, options, state)
    values (1, 1, 'Default', 'Default Profile', '{}', '{}');
  insert into folders (id, caption) values (1, '/');
  `,
  `
  create table cloud_choices (
    user_id integer not null references users (id) on delete cascade,
    config_profile text not null,
    kind text not null,
    resource_id text not null,
    primary key (user_id, config_profile, kind)
  );
  create table cloud_resources (
    user_id integer not null references users (id) on delete cascade,
    config_profile text not null,
    compartment_id text not null,
    kind text not null,
    id text primary key,
    fields text not null,
    created_at integer not null
  );
  `,
  `
  create table legacy_imports (
    user_id integer not null references users (id) on delete cascade,
    item text not null,
    primary key (user_id, item)
  );
  `,
];
