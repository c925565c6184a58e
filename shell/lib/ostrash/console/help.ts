/** What a console answers to \help. */
export const consoleHelp = `Commands of the console:

\\sql         Switches to SQL; with a statement behind it, runs that alone
\\js          Switches to JavaScript
\\py          Switches to Python
\\connect     Connects to a server, as in \\connect user@host:port
\\reconnect   Connects anew to the same server
\\disconnect  Ends the connection
\\use         Makes a schema the current one
\\status      Tells about the connection
\\show        Runs a report, as in \\show threads; alone, it names them all
\\option      Shows the options of the console, or sets one: \\option maxRows 0 shows all rows of a result
\\quit        Closes the console

print(value) shows a value; runSql(sql, params), in Python run_sql(sql, params), gives the rows of a
query.`;
