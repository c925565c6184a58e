process.stdout.write('{"event":"ready"}\n');
