/**
 * The server's built-in functions, grouped by subject: one line each, with tabs between the cells.
 *
 * The cells are the name, the versions that added, deprecated and removed the function, the type of
 * its result, its forms and its parameters (with ";" between them), and what it gives. Empty cells
 * are not known.
 */
export default `ANY_VALUE	5.7.5			mixed	(arg)		One value of the group, where any of them will do
CAST					(expr AS type)		The value converted to another type
CONVERT					(expr, type);(expr USING charset)		The value converted to another type or character set
ABS				numeric	(X)	X (numeric) => the number	The number without its sign
ACOS							The angle, in radians, whose cosine is given
ASIN							The angle, in radians, whose sine is given
ATAN							The angle, in radians, whose tangent is given
CEIL				numeric	(X)		The smallest whole number that is not below the value
CEILING				numeric	(X)		The smallest whole number that is not below the value
COS				numeric	(X)		The cosine of an angle in radians
COT							The cotangent of an angle in radians
CRC32				numeric	(text)		A checksum of the value, as a number of 32 bits
DEGREES							An angle in radians turned into degrees
EXP				numeric	(X)		The number e raised to a power
FLOOR				numeric	(X)		The largest whole number that is not above the value
LN				numeric	(X)		The natural logarithm
LOG				numeric	(B);(B, X)	B (numeric) => the base, or the only number;X (numeric) => the number	The natural logarithm of one argument, or the logarithm of the second to the base of the first
LOG2				numeric	(X)		The logarithm to the base 2
LOG10				numeric	(X)		The logarithm to the base 10
MOD					(expr, divisor)		What is left over from a division
PI				numeric	()		The number pi
POW				numeric	(X, Y)		A number raised to a power
POWER				numeric	(X, Y)		A number raised to a power
RADIANS							An angle in degrees turned into radians
RAND				numeric	([N])	N (numeric) => the seed	A random number from 0 up to, but not including, 1; the same seed gives the same numbers
RANDOM_BYTES							So many random bytes
ROUND				numeric	(X [, decimals])		The number rounded, to a whole one or to so many decimals
SIGN				numeric	(X)		-1, 0 or 1: whether the number is negative, zero or positive
SIN				numeric	(X)		The sine of an angle in radians
SQRT				numeric	(X)		The square root
TAN				numeric	(X)		The tangent of an angle in radians
TRUNCATE					(expr, decimals)		The number cut off behind so many decimals, without rounding
ADDDATE					(date, INTERVAL expr unit);(date, days)		The date moved on by an interval or by so many days
ADDTIME				mixed	(time, added)		The time moved on by another time
CONVERT_TZ				datetime	(datetime, from_zone, to_zone)		A date and time carried over from one time zone to another
CURDATE					()		The current date
CURRENT_DATE				date	()		The current date
CURTIME					([precision])		The current time of day
CURRENT_ROLE							The roles that are active in the session
CURRENT_TIME				time	([precision])		The current time of day
CURRENT_TIMESTAMP					([precision])		The date and time at which the statement began
DATE					(expr)		The date in a date and time
DATEDIFF				numeric	(later, earlier)		The number of days between two dates
DATE_ADD					(date, INTERVAL expr unit)		The date moved on by an interval
DATE_SUB					(date, INTERVAL expr unit)		The date moved back by an interval
DATE_FORMAT				string	(date, format)	date (date) => the date;format (string) => the pattern, such as %Y-%m-%d %H:%i:%s	The date written by a pattern
DAY					(date)		The day of the month, from 1 to 31
DAYNAME				string	(date)		The name of the weekday
DAYOFMONTH					(date)		The day of the month, from 1 to 31
DAYOFWEEK				numeric	(date)		The number of the weekday; Sunday is 1
DAYOFYEAR				numeric	(date)		The day of the year, from 1 to 366
EXTRACT					(unit FROM date)		A part of a date, such as its month
FROM_BASE64				string	(text)		The bytes that a text in base 64 stands for
FROM_DAYS				date	(days)		The date that a number of days since the year 0 leads to
FROM_UNIXTIME				datetime	(seconds [, format])		The date and time that a number of seconds since 1970 leads to
GET_FORMAT					({DATE | TIME | DATETIME | TIMESTAMP}, style)		A pattern for writing dates in the style of a region
GTID_SUBSET							Whether all transactions of one set are in another
GTID_SUBTRACT							The transactions of one set that are not in another
HOUR					(time)		The hour of a time
LAST_DAY				date	(date)		The last day of the month in which a date lies
LOCALTIME					([precision])		The date and time at which the statement began
LOCALTIMESTAMP					([precision])		The date and time at which the statement began
MAKEDATE				date	(year, day)		The date of a year and a day in that year
MAKETIME				time	(hour, minute, second)		The time of an hour, a minute and a second
MICROSECOND					(expr)		The microseconds of a time
MINUTE					(time)		The minute of a time
MONTH					(date)		The month of a date, from 1 to 12
MONTHNAME				string	(date)		The name of the month
NOW					([precision])		The date and time at which the statement began
PERIOD_ADD							A period of year and month, moved on by so many months
PERIOD_DIFF							The number of months between two periods of year and month
QUARTER					(date)		The quarter of the year, from 1 to 4
SECOND					(time)		The second of a time
SEC_TO_TIME				time	(seconds)		A number of seconds written as a time
STR_TO_DATE				datetime	(text, format)	text (string) => the text;format (string) => the pattern, such as %Y-%m-%d %H:%i:%s	The date that a text stands for, read by a pattern
SUBDATE					(date, INTERVAL expr unit);(date, days)		The date moved back by an interval or by so many days
SUBTIME				mixed	(time, taken)		The time moved back by another time
SYSDATE					([precision])		The date and time at this very moment, not at the start of the statement
TIME					(expr)		The time in a date and time
TIMEDIFF				time	(later, earlier)		The time between two times
TIMESTAMP					(expr);(expr, time)		The value as a date and time, moved on by a time if one is given
TIMESTAMPADD					(unit, interval, date)		The date moved on by a number of units
TIMESTAMPDIFF					(unit, from, to)		The number of whole units between two dates
TIME_FORMAT				string	(time, format)	time (time) => the time;format (string) => the pattern, such as %H:%i:%s	The time written by a pattern
TIME_TO_SEC				numeric	(time)		The time as a number of seconds
TO_BASE64				string	(text)		The bytes of a value written in base 64
TO_DAYS				numeric	(date)		The number of days from the year 0 to a date
TO_SECONDS							The number of seconds from the year 0 to a date
UNIX_TIMESTAMP				numeric	([date])		The number of seconds since 1970
UTC_DATE					()		The current date in universal time
UTC_TIME					([precision])		The current time of day in universal time
UTC_TIMESTAMP					([precision])		The current date and time in universal time
WEEK					(date [, mode])		The number of the week; the mode tells on which day weeks begin
WEEKDAY				numeric	(date)		The number of the weekday; Monday is 0
WEEKOFYEAR				numeric	(date)		The number of the calendar week, from 1 to 53
YEAR					(date)		The year of a date
YEARWEEK				numeric	(date [, mode])		The year and the number of the week
BIT_COUNT							The number of bits that are set
AES_ENCRYPT				string	(text, key [, vector])		The value encrypted with a key
AES_DECRYPT				string	(bytes, key [, vector])		The value decrypted with a key
COMPRESS							The value compressed
DECODE							A value that ENCODE has encrypted, decrypted with its password
ENCODE							The value encrypted with a password
DES_DECRYPT							The value decrypted with a key
DES_ENCRYPT							The value encrypted with a key
ENCRYPT							The value encrypted by the operating system
MD5				string	(text)		A checksum of 128 bits, in hexadecimal digits; not fit for secrets
OLD_PASSWORD							The value hashed as passwords once were
PASSWORD					(expr)		The value hashed as the server stores passwords
SHA				string	(text)		A checksum of 160 bits, in hexadecimal digits
SHA2				string	(text, bits)		A checksum of the length that is asked for, in hexadecimal digits
UNCOMPRESS							A compressed value as it was
UNCOMPRESSED_LENGTH							The length that a compressed value had before
BENCHMARK							Evaluates an expression so many times, to see how long that takes
CHARSET					(expr)		The character set of a text
COERCIBILITY							How readily the collation of a text gives way to another in a comparison
COLLATION					(expr)		The collation of a text
CONNECTION_ID				numeric	()		The number of the connection
CURRENT_USER					()		The account whose rights the session has
DATABASE					()		The default database, or NULL when there is none
FOUND_ROWS				numeric	()		How many rows the last query would have given without its limit
LAST_INSERT_ID				numeric	([expr])		The first value that the last INSERT generated for an AUTO_INCREMENT column
ROLES_GRAPHML							The roles and who has them, as a graph in XML
ROW_COUNT					()		How many rows the last statement has changed
SCHEMA					()		The default database, or NULL when there is none
SESSION_USER					()		The user name and host that the client has given
SYSTEM_USER							The user name and host that the client has given
USER					()		The user name and host that the client has given
DEFAULT					(column)		The default value of a column
FORMAT					(number, decimals [, locale])		The number with so many decimals, and its thousands grouped
GET_LOCK				numeric	(name, seconds)		Takes the lock of a name, waiting for so many seconds at most
INET_ATON							The number that an IPv4 address stands for
INET_NTOA							The IPv4 address that a number stands for
INET6_ATON							The bytes of an IPv6 or IPv4 address
INET6_NTOA							The IPv6 or IPv4 address that bytes stand for
IS_FREE_LOCK							Whether nobody holds the lock of a name
IS_IPV4							Whether a text is an IPv4 address
IS_IPV4_COMPAT							Whether an IPv6 address is one that is compatible with IPv4
IS_IPV4_MAPPED							Whether an IPv6 address stands for an IPv4 address
IS_IPV6							Whether a text is an IPv6 address
IS_USED_LOCK							The connection that holds the lock of a name, or NULL
MASTER_POS_WAIT							Waits until a replica has applied the binary log up to a position
NAME_CONST							Gives a constant a column name
RELEASE_ALL_LOCKS							Releases all named locks of the session
RELEASE_LOCK							Releases the lock of a name
SLEEP				numeric	(seconds)		Waits for so many seconds
UUID				string	()		A new universally unique identifier
UUID_SHORT							A new unique number of 64 bits
BIN_TO_UUID				string	(bytes [, swapped])		The written form of an identifier in 16 bytes
IS_UUID							Whether a text is a universally unique identifier
UUID_TO_BIN				string	(uuid [, swapped])		The 16 bytes of a universally unique identifier
VALUES					(column)		The value that an INSERT … ON DUPLICATE KEY UPDATE would have put into the column
AVG					([DISTINCT] expr)		The average
BIT_AND					(expr)		The bits that are set in all values
BIT_OR					(expr)		The bits that are set in any value
BIT_XOR					(expr)		The bits that are set in an odd number of values
COUNT				numeric	({* | [DISTINCT] expr, ...})		The number of rows, or of those whose value is not NULL
GROUP_CONCAT					([DISTINCT] expr, ... [ORDER BY expr, ...] [SEPARATOR text])		The values joined to one text
MIN					([DISTINCT] expr)		The smallest value
MAX					([DISTINCT] expr)		The greatest value
STD					(expr)		The standard deviation, taking the rows for all there are
STDDEV					(expr)		The standard deviation, taking the rows for all there are
STDDEV_POP							The standard deviation, taking the rows for all there are
STDDEV_SAMP					(expr)		The standard deviation, taking the rows for a sample
SUM					([DISTINCT] expr)		The sum
VAR_POP					(expr)		The variance, taking the rows for all there are
VAR_SAMP					(expr)		The variance, taking the rows for a sample
VARIANCE					(expr)		The variance, taking the rows for all there are
IF					(condition, then, else)		The second argument when the first is true, else the third
IFNULL				mixed	(expr, replacement)		The first argument, or the second when the first is NULL
NULLIF				mixed	(expr, other)		NULL when both arguments are equal, else the first
ASCII					(expr)		The code of the first byte of a text
BIN				string	(N)		The number in binary digits
BIT_LENGTH				numeric	(text)		The length in bits
CHAR					(code, ... [USING charset])		The text whose bytes have these codes
CHAR_LENGTH				numeric	(text)		The length in characters
CHARACTER_LENGTH				numeric	(text)		The length in characters
CONCAT				string	(text, ...)		The arguments joined to one text; NULL when any of them is NULL
CONCAT_WS				string	(separator, text, ...)		The arguments joined with a separator, which comes first, between them; those that are NULL are left out
CONV				string	(N, from_base, to_base)		The number written to another base
ELT				string	(N, text, ...)		The text at a place in the list of arguments
EXPORT_SET							A text for each bit of a number, by whether it is set
FIELD				numeric	(value, candidate, ...)		The place of the first argument among the others, or 0
FIND_IN_SET				numeric	(text, list)		The place of a text in a list with commas, or 0
HEX				string	(value)		The value in hexadecimal digits
INSERT					(text, position, length, newtext)		The text with a part of it replaced by another text
INSTR				numeric	(text, searched)		Where a text first contains another one, or 0
LCASE				string	(text)		The text in small letters
LEFT					(text, length)		The first characters of a text
LENGTH				numeric	(text)		The length in bytes
LOAD_FILE							The content of a file on the server
VERSION				string	()		The version of the server
LOCATE				numeric	(searched, text [, position])		Where a text first occurs in another one, or 0
LOWER				string	(text)		The text in small letters
LPAD				string	(text, length, padding)		The text filled up on the left to a length
LTRIM				string	(text)		The text without the blanks before it
MAKE_SET							The texts whose bits are set in a number, with commas between them
MID					(text, position [, length])		The part of a text from a position on
OCT							The number in octal digits
OCTET_LENGTH				numeric	(text)		The length in bytes
ORD							The code of the first character of a text
POSITION					(part IN text)		Where a text first contains another one, or 0
QUOTE							The text as a literal, quoted for a statement
REPEAT					(text, count)		The text, so many times over
REPLACE					(text, from, to)		The text with all occurrences of another one replaced
REVERSE					(text)		The text from its end to its start
RIGHT					(text, length)		The last characters of a text
RPAD				string	(text, length, padding)		The text filled up on the right to a length
RTRIM				string	(text)		The text without the blanks behind it
SOUNDEX							A code that texts of the same sound share
SPACE							So many blanks
SUBSTR					(text, position [, length]);(text FROM position [FOR length])		The part of a text from a position on
SUBSTRING					(text, position [, length]);(text FROM position [FOR length])		The part of a text from a position on
SUBSTRING_INDEX				string	(text, delimiter, count)		What stands before, or behind, a number of separators
TRIM					([{BOTH | LEADING | TRAILING} [part] FROM] text);(part FROM text)		The text without the blanks, or another text, around it
UCASE				string	(text)		The text in capital letters
UNHEX				string	(text)		The bytes that hexadecimal digits stand for
UPPER				string	(text)		The text in capital letters
STRCMP							-1, 0 or 1: whether the first text sorts before the second, equals it or sorts behind it
MATCH				numeric	(column, ...) AGAINST (text)		How well the text in columns fits a full-text search
GREATEST				mixed	(value, value, ...)		The greatest argument
ISNULL							Whether the argument is NULL
INTERVAL					(number, limit, ...)		How many of the limits, in rising order, the number has reached
LEAST				mixed	(value, value, ...)		The smallest argument
COALESCE					(expr, ...)		The first argument that is not NULL
PROCEDURE ANALYSE		5.7.18		mixed	([maxelements [, maxmemory]])	maxelements (numeric) => how many different values to look at in each column;maxmemory (numeric) => how many bytes to use for them	Proposes a type for each column of a result
REGEXP_INSTR				numeric	(text, pattern [, position [, occurrence [, behind [, modes]]]])		Where a text first matches a regular expression, or 0
REGEXP_LIKE				numeric	(text, pattern [, modes])		Whether a text matches a regular expression
REGEXP_REPLACE				string	(text, pattern, replacement [, position [, occurrence [, modes]]])		The text with what matches a regular expression replaced
REGEXP_SUBSTR				string	(text, pattern [, position [, occurrence [, modes]]])		The part of a text that matches a regular expression
WEIGHT_STRING					(text [AS {CHAR | BINARY}(length)])		The bytes by which a text is compared and sorted
VALIDATE_PASSWORD_STRENGTH							How strong a password is, from 0 to 100
SQL_THREAD_WAIT_AFTER_GTIDS	5.6.5	5.6.9		number	(gtids [, timeout])	gtids (string) => the transactions;timeout (number) => how many seconds to wait at most	Waits until a replica has applied transactions; use \`WAIT_UNTIL_SQL_THREAD_AFTER_GTIDS()\`
WAIT_UNTIL_SQL_THREAD_AFTER_GTIDS							Waits until a replica has applied transactions
WAIT_FOR_EXECUTED_GTID_SET							Waits until the server has applied transactions
Area		5.7.6					The area of a polygon
ST_Area							The area of a polygon
AsWKB							The geometry in its well-known binary form
ST_AsWKB							The geometry in its well-known binary form
AsWKT							The geometry in its well-known text form
ST_AsWKT							The geometry in its well-known text form
Centroid							The centre of a polygon, as a point
ST_Centroid							The centre of a polygon, as a point
Contains							Whether one geometry contains another, by their bounding rectangles
MBRContains							Whether the bounding rectangle of one geometry contains that of another
ST_Contains							Whether one geometry contains another
Crosses							Whether one geometry crosses another
ST_Crosses							Whether one geometry crosses another
Dimension							The dimension of a geometry: 0 for points, 1 for lines, 2 for areas
ST_Dimension							The dimension of a geometry: 0 for points, 1 for lines, 2 for areas
Disjoint							Whether two geometries have nothing in common, by their bounding rectangles
MBRDisjoint							Whether the bounding rectangles of two geometries have nothing in common
ST_Disjoint							Whether two geometries have nothing in common
EndPoint							The last point of a line
ST_EndPoint							The last point of a line
Envelope							The bounding rectangle of a geometry
ST_Envelope							The bounding rectangle of a geometry
Equals							Whether two geometries are equal, by their bounding rectangles
MBREqual							Whether the bounding rectangles of two geometries are equal
MBREquals							Whether the bounding rectangles of two geometries are equal
ST_Equals							Whether two geometries cover the same points
ExteriorRing							The outer ring of a polygon
ST_ExteriorRing							The outer ring of a polygon
GeomCollection							A collection of geometries
GeometryCollection					([geometry, ...])		A collection of geometries
GLength							The length of a line
ST_Length							The length of a line
GeometryCollectionFromText							A collection of geometries from its well-known text form
ST_GeomCollFromTxt							A collection of geometries from its well-known text form
GeometryCollectionFromWKB							A collection of geometries from its well-known binary form
ST_GeometryCollectionFromWKB							A collection of geometries from its well-known binary form
GeometryFromText							A geometry from its well-known text form
ST_GeometryFromText							A geometry from its well-known text form
GeometryFromWKB							A geometry from its well-known binary form
ST_GeometryFromWKB							A geometry from its well-known binary form
GeometryN							The geometry at a place in a collection
ST_GeometryN							The geometry at a place in a collection
GeometryType							The name of a geometry's type
ST_GeometryType							The name of a geometry's type
InteriorRingN							The inner ring of a polygon at a place
ST_InteriorRingN							The inner ring of a polygon at a place
Intersects							Whether two geometries have a point in common, by their bounding rectangles
MBRIntersects							Whether the bounding rectangles of two geometries have a point in common
ST_Intersects							Whether two geometries have a point in common
IsClosed							Whether a line ends where it begins
ST_IsClosed							Whether a line ends where it begins
IsEmpty							Whether a geometry is empty
ST_IsEmpty							Whether a geometry is empty
IsSimple							Whether a geometry neither crosses nor touches itself
ST_IsSimple							Whether a geometry neither crosses nor touches itself
LineString					(point, ...)		A line through points
LineStringFromText							A line from its well-known text form
ST_LineStringFromText							A line from its well-known text form
LineStringFromWKB							A line from its well-known binary form
ST_LineStringFromWKB							A line from its well-known binary form
MBRCoveredBy							Whether the bounding rectangle of one geometry is covered by that of another
MBRCovers							Whether the bounding rectangle of one geometry covers that of another
MBRTouches							Whether the bounding rectangles of two geometries touch
MultiLineStringFromText							Several lines from their well-known text form
ST_MultiLineStringFromText							Several lines from their well-known text form
MultiLineStringFromWKB							Several lines from their well-known binary form
ST_MultiLineStringFromWKB							Several lines from their well-known binary form
MultiPointFromText							Several points from their well-known text form
ST_MultiPointFromText							Several points from their well-known text form
MultiPointFromWKB							Several points from their well-known binary form
ST_MultiPointFromWKB							Several points from their well-known binary form
MultiPolygonFromText							Several polygons from their well-known text form
ST_MultiPolygonFromText							Several polygons from their well-known text form
MultiPolygonFromWKB							Several polygons from their well-known binary form
ST_MultiPolygonFromWKB							Several polygons from their well-known binary form
MultiLineString					(line, ...)		Several lines as one geometry
MultiPoint					(point, ...)		Several points as one geometry
MultiPolygon					(polygon, ...)		Several polygons as one geometry
NumGeometries							The number of geometries in a collection
ST_NumGeometries							The number of geometries in a collection
NumInteriorRings							The number of inner rings of a polygon
ST_NumInteriorRings							The number of inner rings of a polygon
NumPoints							The number of points of a line
ST_NumPoints							The number of points of a line
Overlaps							Whether two geometries overlap, by their bounding rectangles
MBROverlaps							Whether the bounding rectangles of two geometries overlap
ST_Overlaps							Whether two geometries overlap
Point					(x, y)		A point from its coordinates
Polygon					(line, ...)		A polygon from its rings
PointFromText							A point from its well-known text form
ST_PointFromText							A point from its well-known text form
PointFromWKB							A point from its well-known binary form
ST_PointFromWKB							A point from its well-known binary form
PointN							The point at a place of a line
ST_PointN							The point at a place of a line
PolygonFromText							A polygon from its well-known text form
ST_PolygonFromText							A polygon from its well-known text form
PolygonFromWKB							A polygon from its well-known binary form
ST_PolygonFromWKB							A polygon from its well-known binary form
SRID							The number of the spatial reference system of a geometry
ST_SRID							The number of the spatial reference system of a geometry
StartPoint							The first point of a line
ST_StartPoint							The first point of a line
Touches							Whether two geometries touch without overlapping
ST_Touches							Whether two geometries touch without overlapping
Within							Whether one geometry lies within another, by their bounding rectangles
MBRWithin							Whether the bounding rectangle of one geometry lies within that of another
ST_Within							Whether one geometry lies within another
X							The X coordinate of a point
ST_Latitude							The latitude of a point
ST_Longitude							The longitude of a point
ST_X							The X coordinate of a point
Y							The Y coordinate of a point
ST_Y							The Y coordinate of a point
Buffer							All points within a distance of a geometry
ST_Buffer							All points within a distance of a geometry
ST_Buffer_Strategy	5.7.7			string			A strategy for the ends and corners that ST_Buffer makes
ConvexHull							The convex hull of a geometry
ST_ConvexHull							The convex hull of a geometry
Distance							The distance between two geometries
ST_Distance							The distance between two geometries
ST_GeoHash							A short text for a place on the earth
ST_LongFromGeoHash							The longitude of a place given as a geohash
ST_LatFromGeoHash							The latitude of a place given as a geohash
ST_PointFromGeoHash							The point of a place given as a geohash
ST_AsGeoJSON							The geometry as a GeoJSON object
ST_GeomFromGeoJSON							A geometry from a GeoJSON object
ST_Difference							The points of one geometry that are not in another
ST_SymDifference							The points that are in one of two geometries but not in both
ST_Intersection							The points that two geometries have in common
ST_Transform							The geometry in another spatial reference system
ST_Union							The points that are in any of two geometries
ASYMMETRIC_DECRYPT							The value decrypted with a private or public key
ASYMMETRIC_DERIVE							A shared key from a private key and somebody else's public key
ASYMMETRIC_ENCRYPT							The value encrypted with a private or public key
ASYMMETRIC_SIGN							The signature of a digest, made with a private key
ASYMMETRIC_VERIFY							Whether a signature fits a digest and a public key
CREATE_ASYMMETRIC_PRIV_KEY							A new private key
CREATE_ASYMMETRIC_PUB_KEY							The public key that belongs to a private key
CREATE_DH_PARAMETERS							A shared secret for making a pair of keys
CREATE_DIGEST							A digest of a text
ST_Distance_Sphere							The distance between two points on the surface of a sphere
ST_IsValid							Whether a geometry is valid
ST_MakeEnvelope							The rectangle between two points
ST_Simplify							The geometry with fewer points
ST_Validate							The geometry, or NULL when it is not valid
ST_SwapXY							The geometry with its X and Y coordinates exchanged
JSON_APPEND	5.7.8	5.7.9	8.0.0	json			Appends values to arrays in a document; use JSON_ARRAY_APPEND() instead
JSON_ARRAY				json	([value, ...])		An array of the arguments
JSON_ARRAYAGG					(expr)		An array of the values
JSON_ARRAY_APPEND				json	(document, path, value, ...)		The document with values appended to its arrays
JSON_ARRAY_INSERT				json	(document, path, value, ...)		The document with values inserted into its arrays
JSON_CONTAINS				numeric	(document, candidate [, path])		Whether a document contains another one
JSON_CONTAINS_PATH				numeric	(document, one_or_all, path, ...)		Whether a document has something at these paths
JSON_DEPTH				numeric	(document)		How deeply a document is nested
JSON_EXTRACT				json	(document, path, ...)		The parts of a document at these paths
JSON_INSERT				json	(document, path, value, ...)		The document with values added where there are none
JSON_KEYS				json	(document [, path])		The keys of an object, as an array
JSON_LENGTH				numeric	(document [, path])		The number of elements in a document
JSON_MERGE	5.7.8	8.0.3		json			Documents joined to one; use JSON_MERGE_PRESERVE() instead
JSON_MERGE_PATCH				json	(document, document, ...)		Documents joined to one; of values with the same key the last one stays
JSON_MERGE_PRESERVE				json	(document, document, ...)		Documents joined to one; values with the same key are kept in an array
JSON_OBJECT				json	([key, value, ...])		An object of the arguments, which are keys and values by turns
JSON_OBJECTAGG					(key, value)		An object of the keys and values
JSON_PRETTY				string	(document)		The document written for people to read
JSON_OVERLAPS				numeric	(document, other)		Whether two documents have a key or an element in common
JSON_QUOTE				string	(text)		The text as a JSON string
JSON_REMOVE				json	(document, path, ...)		The document without what is at these paths
JSON_REPLACE				json	(document, path, value, ...)		The document with existing values replaced
JSON_SCHEMA_VALID				numeric	(schema, document)		Whether a document fits a schema
JSON_SCHEMA_VALIDATION_REPORT							Whether a document fits a schema, and why not
JSON_SEARCH				json	(document, one_or_all, text [, escape [, path, ...]])		The path to a text in a document
JSON_SET				json	(document, path, value, ...)		The document with values replaced, or added where there are none
JSON_STORAGE_FREE							How many bytes a column's document has gained by partial updates
JSON_STORAGE_SIZE							How many bytes the stored document takes
JSON_TABLE					(document, path COLUMNS (column, ...)) AS alias		The elements of a document as the rows of a table
JSON_TYPE				string	(document)		The type of a JSON value
JSON_UNQUOTE				string	(value)		The text that a JSON string stands for
JSON_VALID				numeric	(value)		Whether a text is valid JSON
JSON_VALUE					(document, path [RETURNING type])		The single value at a path
ExtractValue							The text at a path in an XML document
UpdateXML							The XML document with the part at a path replaced
GROUPING					(expr, ...)		Whether a row of a GROUP BY … WITH ROLLUP sums up the groups of these expressions
CAN_ACCESS_COLUMN							Internal use only
CAN_ACCESS_DATABASE							Internal use only
CAN_ACCESS_TABLE							Internal use only
CAN_ACCESS_VIEW							Internal use only
GET_DD_COLUMN_PRIVILEGES							Internal use only
GET_DD_CREATE_OPTIONS							Internal use only
GET_DD_INDEX_SUB_PART_LENGTH							Internal use only
INTERNAL_AUTO_INCREMENT							Internal use only
INTERNAL_AVG_ROW_LENGTH							Internal use only
INTERNAL_CHECK_TIME							Internal use only
INTERNAL_CHECKSUM							Internal use only
INTERNAL_DATA_FREE							Internal use only
INTERNAL_DATA_LENGTH							Internal use only
INTERNAL_DD_CHAR_LENGTH							Internal use only
INTERNAL_GET_COMMENT_OR_ERROR							Internal use only
INTERNAL_GET_VIEW_WARNING_OR_ERROR							Internal use only
INTERNAL_INDEX_COLUMN_CARDINALITY							Internal use only
INTERNAL_INDEX_LENGTH							Internal use only
INTERNAL_KEYS_DISABLED							Internal use only
INTERNAL_MAX_DATA_LENGTH							Internal use only
INTERNAL_TABLE_ROWS							Internal use only
INTERNAL_UPDATE_TIME							Internal use only
CUME_DIST					()		The share of the rows that do not come behind the current one
DENSE_RANK					()		The rank of the row, without gaps behind equal ones
FIRST_VALUE					(expr)		The value in the first row of the window
LAG					(expr [, rows [, default]])		The value so many rows before the current one
LAST_VALUE					(expr)		The value in the last row of the window
LEAD					(expr [, rows [, default]])		The value so many rows behind the current one
NTH_VALUE					(expr, row)		The value in the row of this number in the window
NTILE					(count)		The number of the bucket, of so many, into which the row falls
PERCENT_RANK					()		The rank of the row as a share between 0 and 1
RANK					()		The rank of the row; equal rows share one, and leave a gap
ROW_NUMBER					()		The number of the row in its partition
STATEMENT_DIGEST							A checksum of a statement without its values
STATEMENT_DIGEST_TEXT							A statement without its values
ICU_VERSION							The version of the library for regular expressions
FORMAT_PICO_TIME							A time in picoseconds in a form for people to read
FORMAT_BYTES							A number of bytes in a form for people to read
PS_CURRENT_THREAD_ID							The number that the performance schema gives to the session's thread
PS_THREAD_ID							The number that the performance schema gives to the thread of a connection
INTERNAL_GET_ENABLED_ROLE_JSON							Internal use only
INTERNAL_GET_HOSTNAME							Internal use only
INTERNAL_GET_USERNAME							Internal use only
INTERNAL_IS_ENABLED_ROLE							Internal use only
INTERNAL_IS_MANDATORY_ROLE							Internal use only`;
