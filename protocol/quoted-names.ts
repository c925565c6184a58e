/** A name as statements of the Ostra server take it, whatever it holds. */
export function quotedName(name: string): string {
  return `\`${name.replaceAll("`", "``")}\``;
}

/** The same for a name with those of what it lies in, as a table in its schema. */
export const quoted = (...names: string[]) => names.map((name) => quotedName(name)).join(".");

/** Words that the dialect of the editor takes for no name. */
const reserved = new Set(
  `
    accessible add all alter analyze and as asc asensitive before between bigint binary blob both
    by call cascade case change char character check collate column condition constraint continue
    convert create cross cube cume_dist current_date current_time current_timestamp current_user
    cursor database databases day_hour day_microsecond day_minute day_second decimal declare
    default delayed delete dense_rank desc describe deterministic distinct distinctrow div double
    drop dual each else elseif empty enclosed engine_attribute escaped except exists exit explain
    external false fetch first_value float for force foreign from fulltext function generated get
    grant group grouping groups having high_priority hour_microsecond hour_minute hour_second if
    ignore in index infile inner inout insensitive insert int integer intersect interval into
    io_after_gtids io_before_gtids is iterate join json_arrayagg json_duality_object json_objectagg
    json_table key keys kill lag last_value lateral lead leading leave left library like limit
    linear lines load localtime localtimestamp lock long longblob longtext loop low_priority manual
    match maxvalue mediumblob mediumint mediumtext minute_microsecond minute_second mod modifies
    natural not no_write_to_binlog nth_value ntile null numeric of offline on online optimize
    optimizer_costs option optionally or order out outer outfile over parallel partition
    percent_rank precision primary procedure purge qualify range rank read reads read_write real
    recursive references regexp release rename repeat replace require resignal restrict return
    revoke right rlike row rows row_number schema schemas second_microsecond select sensitive
    separator set sets show signal smallint spatial specific sql sqlexception sqlstate sqlwarning
    sql_big_result sql_calc_found_rows sql_small_result ssl starting stored straight_join system
    table tablesample terminated then tinyblob tinyint tinytext to trailing trigger true undo union
    unique unlock unsigned update usage use using utc_date utc_time utc_timestamp values varbinary
    varchar varying virtual when where while window with write xor year_month zerofill
  `
    .trim()
    .split(/\s+/),
);

/** The same for people to read: quoted only where a name needs it. */
export const nameText = (...names: string[]) =>
  names
    .map((name) =>
      /^[a-z_][\w$]*$/i.test(name) && !reserved.has(name.toLowerCase()) ? name : quotedName(name),
    )
    .join(".");
