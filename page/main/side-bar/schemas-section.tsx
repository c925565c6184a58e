import { type ReactNode, use, useEffect, useRef, useState } from "react";
import { DocumentContext, hiddenSystemSchemas } from "../../app";
import { Accordion, IconGlyph, Search } from "../../controls";
import type { CdmEntry } from "../connections/tree/cdm-entry";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import type { SectionProperties } from "../feature";
import { connectionLook } from "./connection-look";
import { insertName } from "./insert-name";
import { menuOf } from "./menus";
import { ModelTree } from "./model-tree";
import { parseSchemaSearchFilter, searchEntries } from "./schema-search";
import { loadForSearch } from "./search-loading";

/** The schemas of the connection on the screen, with all that is in them. */
export function SchemasSection(properties: SectionProperties): ReactNode {
  const { connection } = properties;
  if (!connection) return <Accordion.Item caption={noSchemas} />;
  // What was looked for in one connection says nothing in another.
  return <Schemas key={connection.id} {...properties} connection={connection} />;
}

const noSchemas = "no schemas available";

/** How long notices are collected before the objects are looked through again: a reload brings many. */
const newsInterval = 100;

function Schemas({
  commands,
  connection,
  track,
}: SectionProperties & { connection: ConnectionEntryImpl }): ReactNode {
  const { connectionsDataModel: model } = use(DocumentContext)!;
  const [search, setSearch] = useState("");
  const selected = useRef<CdmEntry>(undefined);
  const [, redraw] = useState(0);

  const isSearching = search.trim() !== "";
  const { currentSchema, schemaEntries } = connection;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a reload can bring schemas that nobody has looked into.
  useEffect(() => {
    // With each key: what has failed is asked for again.
    if (search.trim() !== "") return loadForSearch(connection, track);
  }, [connection, schemaEntries, search, track]);
  useEffect(() => {
    if (!isSearching) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const end = model.subscribe(() => {
      timer ??= setTimeout(() => {
        timer = undefined;
        redraw((count) => count + 1);
      }, newsInterval);
    });
    return () => {
      clearTimeout(timer);
      end();
    };
  }, [isSearching, model]);

  const parts = parseSchemaSearchFilter(search);
  const schemas = shownSchemas(connection);
  const found = isSearching ? searchEntries(schemas, parts) : undefined;
  const handleSearch = (value: string) => {
    if (value.trim() === "" && isSearching) openWayTo(selected.current);
    setSearch(value);
  };
  return (
    <>
      {(found ?? schemas).length === 0 ? (
        <Accordion.Item caption={found ? "<no matching schemas>" : noSchemas} />
      ) : (
        <ModelTree<CdmEntry>
          className="schemasSectionTree"
          model={model}
          roots={() => shownSchemas(connection)}
          lookOf={connectionLook}
          found={found}
          selected={
            (selected.current ?? schemas.find(({ caption }) => caption === currentSchema))?.id
          }
          menuOf={(entry) => menuOf(entry, commands)}
          onSelect={(entry) => {
            selected.current = entry;
          }}
          onOpen={insertName}
          track={track}
        />
      )}
      <Search
        id="schemasSectionSearch"
        className="sidebarSectionSearch"
        placeholder="Search DB objects"
        leadingIcon={IconGlyph.Search}
        buttons={{ clearAll: true, clearAllIcon: IconGlyph.Close, hideClearAllWhenEmpty: true }}
        values={{ value: search }}
        onChange={(_event, _props, { value }) => handleSearch(value)}
      />
    </>
  );
}

function shownSchemas({ schemaEntries, state }: ConnectionEntryImpl): CdmEntry[] {
  if (state.payload?.showSystemSchemas) return schemaEntries;
  return schemaEntries.filter(({ caption }) => !hiddenSystemSchemas.has(caption));
}

/** What was chosen while searching stays in view behind it. */
function openWayTo(entry?: CdmEntry): void {
  for (let above = entry?.parent; above && above !== entry?.connection; above = above.parent) {
    above.state.expanded = above.state.expandedOnce = true;
  }
}
