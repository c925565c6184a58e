/**
 * The server's system variables, status variables and options: one line each, in the order in which
 * they are listed, with tabs between the cells.
 *
 * The cells are the name, its type, the versions that added, deprecated and removed it, the default,
 * the least, the greatest and the valid values (with ";" between them), whether it can be changed
 * while the server runs, its scope, whether SET_VAR can set it, the anchor in the server's
 * documentation ("sysvar" and "statvar" stand for themselves with the name), and what it is. A cell
 * that is empty has no value; "?" stands for one that is not known.
 */
export default String.raw`clone_autotune_concurrency	boolean	8.0.17			ON				yes	global	no	sysvar	Whether cloning a server adds threads by itself as long as they make it faster
clone_buffer_size	integer	8.0.17			4194304	1048576	268435456		yes	global	no	sysvar	The size of the buffer through which data is copied when a server is cloned
clone_ddl_timeout	integer	8.0.17			300	0	2592000		yes	global	no	sysvar	How many seconds cloning waits for statements that change definitions
clone_enable_compression	boolean	8.0.17			OFF				yes	global	no	sysvar	Whether data is compressed on its way over the network when a server is cloned
clone_max_concurrency	integer	8.0.17			16	1	128		yes	global	no	sysvar	The greatest number of threads that copy the data when a server is cloned
clone_max_data_bandwidth	integer	8.0.17			0	0	1048576		yes	global	no	sysvar	How many MiB of data cloning may transfer in a second; 0 sets no limit
clone_max_network_bandwidth	integer	8.0.17			0	0	1048576		yes	global	no	sysvar	How many MiB cloning may send over the network in a second; 0 sets no limit
clone_ssl_ca	filename	8.0.14			empty string				yes	global	no	sysvar	The file with the authorities that are trusted when another server is cloned
clone_ssl_cert	filename	8.0.14			empty string				yes	global	no	sysvar	The file with the certificate that this server shows when it clones another one
clone_ssl_key	filename	8.0.14			empty string				yes	global	no	sysvar	The file with the private key that this server uses when it clones another one
clone_valid_donor_list	string	8.0.17			NULL				yes	global	no	sysvar	The servers, as HOST:PORT, that this one may clone
group_replication_group_name	string	5.7.17							yes	global	no	sysvar	The UUID that names the replication group; the same on all its members
group_replication_start_on_boot	boolean	5.7.17			ON				yes	global	no	sysvar	Whether group replication begins as soon as the server starts
group_replication_local_address	string	5.7.17							yes	global	no	sysvar	The address, as HOST:PORT, at which the other members of the group reach this one
group_replication_member_weight	integer	5.7.20			50	0	100		yes	global	no	sysvar	How strongly this member is preferred when the group chooses a new primary
group_replication_member_expel_timeout	integer	8.0.13			0	0	3600		yes	global	no	sysvar	How many seconds a member that no longer answers has left before the group expels it
group_replication_group_seeds	string	5.7.17							yes	global	no	sysvar	The members, as HOST:PORT, that this server asks when it joins the group
group_replication_force_members	string	5.7.17							yes	global	no	sysvar	The members that make up the group from now on; for a group that has lost its majority
group_replication_bootstrap_group	boolean	5.7.17			OFF				yes	global	no	sysvar	Whether this server founds the group instead of joining it; on only for its first member
group_replication_clone_threshold	integer	8.0.17			9223372036854775807	1	9223372036854775807		yes	global	no	sysvar	From how many missing transactions on a new member clones another one instead of catching up by its logs
group_replication_poll_spin_loops	integer	5.7.17			0	0	18446744073709551615		yes	global	no	sysvar	How often the group's communication thread tries again before it waits for more messages
group_replication_recovery_compression_algorithm	set	8.0.18			uncompressed			zlib;zstd;uncompressed	yes	global	no	sysvar	How data may be compressed that a joining member fetches from its donor
group_replication_recovery_get_public_key	boolean	8.0.4			OFF				yes	global	no	sysvar	Whether a joining member asks its donor for the key with which passwords are encrypted
group_replication_recovery_public_key_path	filename	8.0.4			NULL				yes	global	no	sysvar	The file with a copy of the donor's public key, with which passwords are encrypted
group_replication_recovery_retry_count	integer	5.7.17			10	0	31536000		yes	global	no	sysvar	How often a joining member tries to reach a donor before it gives up
group_replication_recovery_reconnect_interval	integer	5.7.17			60	0	31536000		yes	global	no	sysvar	How many seconds a joining member waits after it has tried all donors in vain
group_replication_recovery_use_ssl	boolean	5.7.17			OFF				yes	global	no	sysvar	Whether a joining member encrypts its connection to the donor
group_replication_recovery_ssl_ca	string	5.7.17							yes	global	no	sysvar	The file with the authorities that a joining member trusts
group_replication_recovery_ssl_capath	string	5.7.17							yes	global	no	sysvar	The directory with the certificates of authorities that a joining member trusts
group_replication_recovery_ssl_cert	string	5.7.17							yes	global	no	sysvar	The file with the certificate that a joining member shows its donor
group_replication_recovery_ssl_key	string	5.7.17							yes	global	no	sysvar	The file with the private key that a joining member uses towards its donor
group_replication_recovery_ssl_cipher	string	5.7.17							yes	global	no	sysvar	The ciphers that a joining member may use towards its donor
group_replication_recovery_ssl_crl	filename	5.7.17							yes	global	no	sysvar	The file with revoked certificates that a joining member refuses
group_replication_recovery_ssl_crlpath	dirname	5.7.17							yes	global	no	sysvar	The directory with files of revoked certificates that a joining member refuses
group_replication_recovery_ssl_verify_server_cert	boolean	5.7.17			OFF				yes	global	no	sysvar	Whether a joining member checks that its donor's certificate is for the donor's host
group_replication_recovery_tls_version	string	8.0.19			TLSv1,TLSv1.1,TLSv1.2,TLSv1.3				yes	global	no	sysvar	The protocols that encrypted connections of joining members may use
group_replication_recovery_tls_ciphersuites	string	8.0.19			NULL				yes	global	no	sysvar	The ciphers for TLS 1.3 that a joining member may use towards its donor
group_replication_recovery_complete_at	enumeration	5.7.17			TRANSACTIONS_APPLIED			TRANSACTIONS_CERTIFIED;TRANSACTIONS_APPLIED	yes	global	no	sysvar	Whether a joining member is online once it has checked the missing transactions, or only once it has applied them
group_replication_recovery_zstd_compression_level	integer	8.0.18			3	1	22		yes	global	no	sysvar	How strongly zstd compresses what a joining member fetches from its donor
group_replication_communication_debug_options	string	8.0.3			GCS_DEBUG_NONE			GCS_DEBUG_NONE;GCS_DEBUG_BASIC;GCS_DEBUG_TRACE;XCOM_DEBUG_BASIC;XCOM_DEBUG_TRACE;GCS_DEBUG_ALL	yes	global	no	sysvar	What is noted for debugging about the communication within the group
group_replication_components_stop_timeout	integer	5.7.17			31536000	2	31536000		yes	global	no	sysvar	How many seconds group replication waits for each of its parts when it stops
group_replication_consistency	enumeration	8.0.14			EVENTUAL			EVENTUAL;BEFORE_ON_PRIMARY_FAILOVER;BEFORE;AFTER;BEFORE_AND_AFTER	yes	global, session	no	sysvar	Whether a transaction first waits for earlier ones, or ends only once the other members have applied it
group_replication_allow_local_lower_version_join	boolean	5.7.17			OFF				yes	global	no	sysvar	Whether this server may join a group although its version is lower than that of the others
group_replication_allow_local_disjoint_gtids_join	boolean	5.7.17	5.7.21	8.0.4	OFF				yes	global	no	sysvar	Whether this server may join a group although it has transactions that the group lacks
group_replication_auto_increment_increment	integer	5.7.17			7	1	65535		yes	global	no	sysvar	The step between two AUTO_INCREMENT values that this member of the group generates
group_replication_compression_threshold	integer	5.7.17			1000000	0	4294967295		yes	global	no	sysvar	From how many bytes on messages between members are compressed; 0 stands for never
group_replication_gtid_assignment_block_size	integer	5.7.17			1000000	1	9223372036854775807		yes	global	no	sysvar	How many global transaction identifiers are set aside for each member at a time
group_replication_ssl_mode	enumeration	5.7.17			DISABLED			DISABLED;REQUIRED;VERIFY_CA;VERIFY_IDENTITY	yes	global	no	sysvar	Whether members encrypt what they exchange, and how they check each other's certificates
group_replication_single_primary_mode	boolean	5.7.17			ON				yes	global	no	sysvar	Whether a single member of the group, its primary, takes all changes
group_replication_transaction_size_limit	integer	5.7.19			150000000	0	2147483647		yes	global	no	sysvar	How many bytes a transaction may have to be accepted by the group; 0 sets no limit
group_replication_unreachable_majority_timeout	integer	8.0.2			0	0	31536000		yes	global	no	sysvar	How many seconds a member that cannot reach the majority waits before it leaves the group; 0 stands for ever
group_replication_enforce_update_everywhere_checks	boolean	5.7.17			OFF				yes	global	no	sysvar	Whether statements are refused that are not safe while several members take changes
group_replication_exit_state_action	enumeration	8.0.12			READ_ONLY			ABORT_SERVER;OFFLINE_MODE;READ_ONLY	yes	global	no	sysvar	What the server does when it has had to leave the group
group_replication_flow_control_mode	enumeration	5.7.17			QUOTA			DISABLED;QUOTA	yes	global	no	sysvar	Whether members are slowed down while others cannot keep up
group_replication_flow_control_certifier_threshold	integer	5.7.17			25000	0	2147483647		yes	global	no	sysvar	How many transactions may wait to be checked for conflicts before members are slowed down
group_replication_flow_control_applier_threshold	integer	5.7.17			25000	0	2147483647		yes	global	no	sysvar	How many transactions may wait to be applied before members are slowed down
group_replication_flow_control_hold_percent	integer	8.0.2			10	0	100		yes	global	no	sysvar	How many percent of the group's quota stay unused so that members can catch up
group_replication_flow_control_max_commit_quota	integer	8.0.2			0	0	2147483647		yes	global	no	sysvar	The most transactions that the group's quota may allow while members are slowed down; 0 sets no limit
group_replication_flow_control_member_quota_percent	integer	8.0.2			0	0	100		yes	global	no	sysvar	How many percent of the group's quota this member takes; 0 shares it evenly among those that write
group_replication_flow_control_min_quota	integer	8.0.2			0	0	2147483647		yes	global	no	sysvar	The lowest quota of transactions that a member can get while it is slowed down
group_replication_flow_control_min_recovery_quota	integer	8.0.2			0	0	2147483647		yes	global	no	sysvar	The lowest quota of transactions that a member can get while another one is still joining
group_replication_flow_control_period	integer	8.0.2			1	1	60		yes	global	no	sysvar	After how many seconds the quotas of the members are worked out again
group_replication_flow_control_release_percent	integer	8.0.2			50	0	1000		yes	global	no	sysvar	By how many percent the quota grows in each period once members need not be slowed down any more
group_replication_ip_whitelist	string	5.7.17			AUTOMATIC				yes	global	no	sysvar	The hosts from which other members of the group may connect
group_replication_communication_max_message_size	integer	8.0.16			10485760	0	1073741824		yes	global	no	sysvar	How large a message between members may be before it is sent in parts; 0 stands for never
group_replication_message_cache_size	integer	8.0.16			1073741824 (1 GB)	1073741824 (1 GB)	18446744073709551615 (16 EiB)		yes	global	no	sysvar	The memory for messages between members, from which those that were away for a moment catch up
group_replication_autorejoin_tries	integer	8.0.16			0	0	2016		yes	global	no	sysvar	How often a member that was expelled tries to join the group again
group_replication_tls_source	enumeration	8.0.21			ostra_main			ostra_main;ostra_admin	yes	global	no	sysvar	Whether members use the certificates of ordinary or of administrative connections
group_replication_primary_member	string								no		no	statvar	The UUID of the group's primary; empty when several members take changes
ostrax	enumeration	8.0.11			ON			ON;OFF;FORCE;FORCE_PLUS_PERMANENT	no		no	option_ostrad_ostrax	Whether the plugin for the X protocol is loaded, and whether the server can do without it
ostrax_bind_address	string	5.7.17			*				no	global	no	sysvar	The addresses on which the server listens for the X protocol
ostrax_compression_algorithms	set	8.0.19			deflate_stream,lz4_message,zstd_stream			deflate_stream;lz4_message;zstd_stream	yes	global	no	sysvar	How connections by the X protocol may be compressed
ostrax_connect_timeout	integer	5.7.12			30	1	1000000000		yes	global	no	sysvar	How many seconds the server waits for a client to log in by the X protocol
ostrax_deflate_default_compression_level	integer	8.0.20			3	1	9		yes	global	no	sysvar	How strongly deflate compresses what goes out by the X protocol when the client names no level
ostrax_deflate_max_client_compression_level	integer	8.0.20			5	1	9		yes	global	no	sysvar	The highest level of deflate that a client of the X protocol can ask for
ostrax_document_id_unique_prefix	integer				0	0	65535		yes	global	no	sysvar	The number with which the identifiers begin that the server gives new documents
ostrax_enable_hello_notice	boolean				ON				yes	global	no	sysvar	Whether clients that speak the other protocol are told that the port expects the X protocol
ostrax_idle_worker_thread_timeout	integer	5.7.12			60	0	3600		yes	global	no	sysvar	After how many idle seconds a worker thread of the X protocol ends
ostrax_interactive_timeout	integer	8.0.4			28800	1	2147483		yes	global	no	sysvar	After how many idle seconds the server closes an interactive connection of the X protocol
ostrax_lz4_default_compression_level	integer	8.0.20			2	0	16		yes	global	no	sysvar	How strongly lz4 compresses what goes out by the X protocol when the client names no level
ostrax_lz4_max_client_compression_level	integer	8.0.20			8	0	16		yes	global	no	sysvar	The highest level of lz4 that a client of the X protocol can ask for
ostrax_max_allowed_packet	integer	5.7.12			67108864	512	1073741824		yes	global	no	sysvar	The size of the largest packet of the X protocol
ostrax_max_connections	integer	5.7.12			100	1	65535		yes	global	no	sysvar	How many clients may be connected by the X protocol at a time
ostrax_min_worker_threads	integer	5.7.12			2	1	100		yes	global	no	sysvar	How many worker threads of the X protocol are always kept
ostrax_port	integer	5.7.12			33060	1	65535		no	global	no	sysvar	The port on which the server listens for the X protocol
ostrax_port_open_timeout	integer	5.7.17			0	0	120		no	global	no	sysvar	How many seconds the server waits for the port of the X protocol to become free
ostrax_read_timeout	integer	8.0.4			28800	30	2147483		yes	session	no	sysvar	How many seconds the server waits for more data by the X protocol
ostrax_socket	string	5.7.15			/tmp/ostrax.sock				no	global	no	sysvar	The socket file for connections by the X protocol
ostrax_ssl_ca	filename	5.7.12			NULL				no	global	no	sysvar	The file with the authorities whose certificates are trusted for the X protocol
ostrax_ssl_capath	dirname	5.7.12			NULL				no	global	no	sysvar	The directory with the certificates of authorities that are trusted for the X protocol
ostrax_ssl_cert	filename	5.7.12			NULL				no	global	no	sysvar	The file with the server's certificate for the X protocol
ostrax_ssl_cipher	string	5.7.12			NULL				no	global	no	sysvar	The ciphers that encrypted connections by the X protocol may use
ostrax_ssl_crl	filename	5.7.12			NULL				no	global	no	sysvar	The file with revoked certificates for the X protocol
ostrax_ssl_crlpath	dirname	5.7.12			NULL				no	global	no	sysvar	The directory with files of revoked certificates for the X protocol
ostrax_ssl_key	filename	5.7.12			NULL				no	global	no	sysvar	The file with the server's private key for the X protocol
ostrax_wait_timeout	integer	8.0.4			28800	1	2147483		yes	session	no	sysvar	After how many idle seconds the server closes a connection of the X protocol
ostrax_write_timeout	integer	8.0.4			60	1	2147483		yes	session	no	sysvar	How many seconds the server waits until a client of the X protocol takes more data
ostrax_zstd_default_compression_level	integer	8.0.20			3	-131072	22		yes	global	no	sysvar	How strongly zstd compresses what goes out by the X protocol when the client names no level
ostrax_zstd_max_client_compression_level	integer	8.0.20			11	-131072	22		yes	global	no	sysvar	The highest level of zstd that a client of the X protocol can ask for
Ostrax_aborted_clients	integer								no		no	statvar	The number of clients of the X protocol that were lost through an error in sending or receiving
Ostrax_address	string								no		no	statvar	The address at which clients reach the server by the X protocol
Ostrax_bytes_sent	integer								no		no	statvar	The number of bytes that have gone to clients by the X protocol
Ostrax_bytes_received	integer								no		no	statvar	The number of bytes that have come from clients by the X protocol
Ostrax_bytes_sent_compressed_payload	integer	8.0.19							no		no	statvar	The number of bytes in compressed messages to clients of the X protocol, as they were sent
Ostrax_bytes_sent_uncompressed_frame	integer	8.0.19							no		no	statvar	The number of bytes in compressed messages to clients of the X protocol, before they were compressed
Ostrax_bytes_received_compressed_payload	integer	8.0.19							no		no	statvar	The number of bytes in compressed messages from clients of the X protocol, as they came
Ostrax_bytes_received_uncompressed_frame	integer	8.0.19							no		no	statvar	The number of bytes in compressed messages from clients of the X protocol, once they were unpacked
Ostrax_compression_algorithm	string	8.0.20							no		no	statvar	How the session's connection by the X protocol is compressed
Ostrax_compression_level	string	8.0.20							no		no	statvar	How strongly the session's connection by the X protocol is compressed
Ostrax_socket	string								no		no	statvar	The socket file on which the server is listening for the X protocol
Ostrax_stmt_execute_sql	integer								no		no	statvar	The number of SQL statements that have come by the X protocol
Ostrax_stmt_execute_xplugin	integer								no		no	statvar	The number of commands for the namespace "xplugin" that have come by the X protocol
Ostrax_stmt_create_collection	integer								no		no	statvar	The number of requests to create a collection
Ostrax_stmt_create_collection_index	integer								no		no	statvar	The number of requests to create an index of a collection
Ostrax_stmt_drop_collection	integer								no		no	statvar	The number of requests to drop a collection
Ostrax_stmt_drop_collection_index	integer								no		no	statvar	The number of requests to drop an index of a collection
Ostrax_stmt_ensure_collection	string								no		no	statvar	The number of requests to create a collection if it is not there yet
Ostrax_stmt_execute_ostrax	integer								no		no	statvar	The number of commands for the namespace "ostrax" that have come by the X protocol
Ostrax_stmt_get_collection_options	integer								no		no	statvar	The number of requests for the options of a collection
Ostrax_stmt_modify_collection_options	integer								no		no	statvar	The number of requests to change the options of a collection
Ostrax_stmt_list_objects	integer								no		no	statvar	The number of requests to list the collections and tables of a database
Ostrax_stmt_enable_notices	integer								no		no	statvar	The number of requests to turn notices on for a client of the X protocol
Ostrax_stmt_disable_notices	integer								no		no	statvar	The number of requests to turn notices off for a client of the X protocol
Ostrax_stmt_list_notices	integer								no		no	statvar	The number of requests to list the notices that a client of the X protocol can get
Ostrax_stmt_list_clients	integer								no		no	statvar	The number of requests to list the clients of the X protocol
Ostrax_stmt_kill_client	integer								no		no	statvar	The number of requests to end the connection of a client of the X protocol
Ostrax_stmt_ping	integer								no		no	statvar	The number of requests of the X protocol that only ask whether the server answers
Ostrax_crud_insert	integer								no		no	statvar	The number of requests to insert documents or rows by the X protocol
Ostrax_crud_update	integer								no		no	statvar	The number of requests to update documents or rows by the X protocol
Ostrax_crud_create_view	integer								no		no	statvar	The number of requests to create a view by the X protocol
Ostrax_crud_drop_view	integer								no		no	statvar	The number of requests to drop a view by the X protocol
Ostrax_crud_modify_view	integer								no		no	statvar	The number of requests to change a view by the X protocol
Ostrax_crud_delete	integer								no		no	statvar	The number of requests to delete documents or rows by the X protocol
Ostrax_crud_find	integer								no		no	statvar	The number of requests to find documents or rows by the X protocol
Ostrax_errors_unknown_message_type	integer								no		no	statvar	The number of messages of a type that the X protocol does not know
Ostrax_expect_open	integer								no		no	statvar	The number of blocks of expectations that clients of the X protocol have opened
Ostrax_expect_close	integer								no		no	statvar	The number of blocks of expectations that clients of the X protocol have closed
Ostrax_rows_sent	integer								no		no	statvar	The number of rows that have gone to clients by the X protocol
Ostrax_notice_warning_sent	integer								no		no	statvar	The number of warnings that have gone to clients of the X protocol as notices
Ostrax_notice_global_sent	integer								no		no	statvar	The number of notices to clients of the X protocol about more than their own session
Ostrax_notice_other_sent	integer								no		no	statvar	The number of notices to clients of the X protocol that were neither warnings nor global
Ostrax_notified_by_group_replication	integer								no		no	statvar	The number of notices about group replication that have gone to clients of the X protocol
Ostrax_prep_deallocate	integer				0				no		no	statvar	The number of requests to give up a prepared statement by the X protocol
Ostrax_prep_execute	integer				0				no		no	statvar	The number of requests to run a prepared statement by the X protocol
Ostrax_prep_prepare	integer				0				no		no	statvar	The number of requests to prepare a statement by the X protocol
Ostrax_port	string								no		no	statvar	The port on which the server is listening for the X protocol
Ostrax_ssl_cipher	integer								no		no	statvar	The cipher of the connection by the X protocol; empty when it is not encrypted
Ostrax_ssl_cipher_list	integer								no		no	statvar	The ciphers that the connection by the X protocol could use
Ostrax_ssl_verify_depth	integer								no		no	statvar	How long a chain of certificates may be for the connection by the X protocol
Ostrax_ssl_verify_mode	integer								no		no	statvar	How the certificate of the connection by the X protocol is checked
Ostrax_ssl_version	integer								no		no	statvar	The protocol by which the connection by the X protocol is encrypted
Ostrax_sessions	integer								no		no	statvar	The number of sessions that were opened by the X protocol
Ostrax_sessions_closed	integer								no		no	statvar	The number of sessions of the X protocol that were closed
Ostrax_sessions_fatal_error	integer								no		no	statvar	The number of sessions of the X protocol that a fatal error has ended
Ostrax_init_error	integer								no		no	statvar	The number of errors while connections by the X protocol were being set up
Ostrax_sessions_accepted	integer								no		no	statvar	The number of attempts to open a session by the X protocol that were accepted
Ostrax_sessions_rejected	integer								no		no	statvar	The number of attempts to open a session by the X protocol that were refused
Ostrax_sessions_killed	integer								no		no	statvar	The number of sessions of the X protocol that somebody has killed
Ostrax_connections_closed	integer								no		no	statvar	The number of connections by the X protocol that were closed
Ostrax_connections_accepted	integer								no		no	statvar	The number of connections by the X protocol that were accepted
Ostrax_connections_rejected	integer								no		no	statvar	The number of connections by the X protocol that were refused
Ostrax_connection_accept_errors	integer								no		no	statvar	The number of errors while connections by the X protocol were being accepted
Ostrax_connection_errors	integer								no		no	statvar	The number of connections by the X protocol that have caused an error
Ostrax_cursor_close	integer				0				no		no	statvar	The number of requests to close a cursor by the X protocol
Ostrax_cursor_fetch	integer				0				no		no	statvar	The number of requests for rows of a cursor by the X protocol
Ostrax_cursor_open	integer				0				no		no	statvar	The number of requests to open a cursor by the X protocol
Ostrax_worker_threads	integer								no		no	statvar	The number of worker threads of the X protocol
Ostrax_worker_threads_active	integer								no		no	statvar	The number of worker threads of the X protocol that are busy
Ostrax_ssl_active	integer								no		no	statvar	Whether the connection by the X protocol is encrypted
Ostrax_ssl_ctx_verify_depth	integer								no		no	statvar	How long a chain of certificates may be for the X protocol
Ostrax_ssl_ctx_verify_mode	integer								no		no	statvar	How certificates of clients are checked for the X protocol
Ostrax_ssl_finished_accepts	integer								no		no	statvar	The number of encrypted connections that clients have made by the X protocol
Ostrax_ssl_accepts	integer								no		no	statvar	The number of encrypted connections that the server has accepted by the X protocol
Ostrax_ssl_server_not_after	integer								no		no	statvar	Until when the server's certificate for the X protocol is valid
Ostrax_ssl_server_not_before	integer								no		no	statvar	From when on the server's certificate for the X protocol is valid
Ostrax_ssl_accept_renegotiates	integer								no		no	statvar	The number of negotiations that encrypted clients of the X protocol have begun anew
Ostrax_errors_sent	integer								no		no	statvar	The number of errors that have gone to clients by the X protocol
Aborted_clients	integer								no		no	statvar	The number of connections that ended because the client went away without closing them
Aborted_connects	integer								no		no	statvar	The number of failed attempts to connect
Acl_cache_items_count	integer	?	?	?					no		no	statvar	The number of sets of rights, each for a user with certain active roles, that the server has cached
activate_all_roles_on_login	boolean	8.0.2			OFF				yes	global	no	sysvar	Whether all roles granted to an account are active as soon as it logs in
admin_address	string	8.0.14							no	global	no	sysvar	The address on which the server listens for administrators
admin_port	integer	?	?	?	33062				no	global	no	sysvar	The port on which the server listens for administrators
admin_ssl_ca	filename	8.0.21			NULL				?	?	no	sysvar	The file with the authorities that are trusted on administrative connections
admin_ssl_capath	dirname	8.0.21			NULL				?	?	no	sysvar	The directory with the certificates of authorities that are trusted on administrative connections
admin_ssl_cert	filename	8.0.21			NULL				?	?	no	sysvar	The file with the server's certificate for administrative connections
admin_ssl_cipher	string	8.0.21			NULL				?	?	no	sysvar	The ciphers that encrypted administrative connections may use
admin_ssl_crl	filename	8.0.21			NULL				?	?	no	sysvar	The file with revoked certificates for administrative connections
admin_ssl_crlpath	dirname	8.0.21			NULL				?	?	no	sysvar	The directory with files of revoked certificates for administrative connections
admin_ssl_key	filename	8.0.21			NULL				?	?	no	sysvar	The file with the server's private key for administrative connections
admin_tls_ciphersuites	string	8.0.21			NULL				?	?	no	sysvar	The ciphers for TLS 1.3 on administrative connections
admin_tls_version	string	8.0.21			TLSv1,TLSv1.1,TLSv1.2				?	?	no	sysvar	The protocols that encrypted administrative connections may use
ansi									no		no	option_ostrad_ansi	Whether the server keeps to standard SQL where its own syntax differs
audit_log_buffer_size	integer	8.0.11			1048576				?	?	no	sysvar	The memory for events that wait to be written to the audit log
audit_log_compression	enumeration	8.0.11			NONE			NONE;GZIP	no	global	no	sysvar	Whether the files of the audit log are compressed
audit_log_connection_policy	enumeration	8.0.11			?	?	?	?	?	?	no	sysvar	Which attempts to connect are noted in the audit log
audit_log_current_session	boolean	8.0.11			depends on filtering policy				no	global, session	no	sysvar	Whether the audit log covers this session
Audit_log_current_size	integer	8.0.11							no		no	statvar	The size in bytes of the file that the audit log is writing
Audit_log_event_max_drop_size	integer	8.0.11							no		no	statvar	The size in bytes of the largest event that the audit log has dropped
Audit_log_events	integer	8.0.11							no		no	statvar	The number of events that have reached the audit log, including those that it left out
Audit_log_events_filtered	integer	8.0.11							no		no	statvar	The number of events that the filter has kept out of the audit log
Audit_log_events_lost	integer	8.0.11							no		no	statvar	The number of events that were lost because the audit log's buffer had no room for them
Audit_log_events_written	integer	8.0.11							no		no	statvar	The number of events that were written to the audit log
audit_log_encryption	enumeration	8.0.11			?	?	?	?	?	?	no	sysvar	Whether the files of the audit log are encrypted
audit_log_exclude_accounts	string	8.0.11			NULL				?	?	no	sysvar	The accounts that the audit log leaves out
audit_log_file	filename	8.0.11			?	?	?	?	?	?	no	sysvar	The file of the audit log
audit_log_filter_id	integer	8.0.11							no	global, session	no	sysvar	The number of the audit log's filter for this session
audit_log_flush	boolean	8.0.11			?	?	?	?	?	?	no	sysvar	Set to ON, it closes the file of the audit log and opens it again
audit_log_format	enumeration	8.0.11			?			OLD;NEW;JSON	?	?	no	sysvar	Whether the audit log is written in its old or its new form, or as JSON
audit_log_include_accounts	string	8.0.11			NULL				?	?	no	sysvar	The accounts to which the audit log keeps; NULL stands for all
audit_log_password_history_keep_days	integer	8.0.17			0	0	4294967295		?	?	no	sysvar	After how many days former passwords of the encrypted audit log may be removed
audit_log_policy	enumeration	8.0.11			?			ALL;LOGINS;QUERIES;NONE	?	?	no	sysvar	Whether the audit log notes logins, statements, both or nothing
audit_log_read_buffer_size	integer	8.0.11			32768	32768	4194304		yes	global, session	no	sysvar	The memory with which a session reads the audit log
audit_log_rotate_on_size	integer	8.0.11			0				?	?	no	sysvar	At how many bytes the audit log goes on in another file; 0 stands for never
audit_log_statement_policy	enumeration	8.0.11			?	?	?	?	?	?	no	sysvar	Which statements are noted in the audit log
audit_log_strategy	enumeration	8.0.11			?			ASYNCHRONOUS;PERFORMANCE;SEMISYNCHRONOUS;SYNCHRONOUS	?	?	no	sysvar	Whether the server waits for the audit log to be written, or would rather lose events
Audit_log_total_size	integer	8.0.11							no		no	statvar	The size in bytes of all events that were written to the audit log, whatever the file
Audit_log_write_waits	integer	8.0.11							no		no	statvar	How often an event had to wait for room in the audit log's buffer
authentication_ldap_sasl_auth_method_name	string	8.0.11			SCRAM-SHA-1			SCRAM-SHA-1;GSSAPI	yes	global	no	sysvar	The method by which users authenticate themselves to the LDAP server
authentication_ldap_sasl_bind_base_dn	string	8.0.11			NULL				?	?	no	sysvar	The entry of the LDAP directory below which users and groups are searched
authentication_ldap_sasl_bind_root_dn	string	8.0.11			NULL				?	?	no	sysvar	The entry as which the server signs in to search the LDAP directory
authentication_ldap_sasl_bind_root_pwd	string	8.0.11			NULL				?	?	no	sysvar	The password with which the server signs in to search the LDAP directory
authentication_ldap_sasl_ca_path	string	8.0.11			NULL				?	?	no	sysvar	The file with the authority whose certificate the LDAP server must have
authentication_ldap_sasl_group_search_attr	string	8.0.11			?	?	?	?	?	?	no	sysvar	The attribute that holds the names of groups in the LDAP directory
authentication_ldap_sasl_group_search_filter	string	8.0.11			(|(&(objectClass=posixGroup)(memberUid=%s))(&(objectClass=group)(member=%s)))				?	?	no	sysvar	The filter by which the groups of a user are found in the LDAP directory
authentication_ldap_sasl_init_pool_size	integer	8.0.11			10	0	32767		?	?	no	sysvar	How many connections to the LDAP server are opened in advance
authentication_ldap_sasl_log_status	integer	8.0.11			1	1	6		?	?	no	sysvar	How much the error log tells about logins by LDAP
authentication_ldap_sasl_max_pool_size	integer	8.0.11			1000	0	32767		?	?	no	sysvar	How many connections to the LDAP server are kept at most
authentication_ldap_sasl_referral	boolean	8.0.20			?	?	?	?	?	?	no	sysvar	Whether a search goes on at another server when the LDAP server refers to it
authentication_ldap_sasl_server_host	string	8.0.11							?	?	no	sysvar	The host name or address of the LDAP server
authentication_ldap_sasl_server_port	integer	8.0.11			389	1	32376		yes	global	no	sysvar	The port of the LDAP server
Authentication_ldap_sasl_supported_methods	string	8.0.21							no		no	statvar	The methods of SASL by which users can authenticate themselves to the LDAP server
authentication_ldap_sasl_tls	boolean	8.0.11			?	?	?	?	?	?	no	sysvar	Whether connections to the LDAP server are encrypted
authentication_ldap_sasl_user_search_attr	string	8.0.11			?	?	?	?	?	?	no	sysvar	The attribute that holds the names of users in the LDAP directory
authentication_ldap_simple_auth_method_name	string	8.0.11			SIMPLE			SIMPLE;AD-FOREST	yes	global	no	sysvar	The method by which users authenticate themselves to the LDAP server
authentication_ldap_simple_bind_base_dn	string	8.0.11			NULL				?	?	no	sysvar	The entry of the LDAP directory below which users and groups are searched
authentication_ldap_simple_bind_root_dn	string	8.0.11			NULL				?	?	no	sysvar	The entry as which the server signs in to search the LDAP directory
authentication_ldap_simple_bind_root_pwd	string	8.0.11			NULL				?	?	no	sysvar	The password with which the server signs in to search the LDAP directory
authentication_ldap_simple_ca_path	string	8.0.11			NULL				?	?	no	sysvar	The file with the authority whose certificate the LDAP server must have
authentication_ldap_simple_group_search_attr	string	8.0.11			?	?	?	?	?	?	no	sysvar	The attribute that holds the names of groups in the LDAP directory
authentication_ldap_simple_group_search_filter	string	8.0.11			(|(&(objectClass=posixGroup)(memberUid=%s))(&(objectClass=group)(member=%s)))				?	?	no	sysvar	The filter by which the groups of a user are found in the LDAP directory
authentication_ldap_simple_init_pool_size	integer	8.0.11			10	0	32767		?	?	no	sysvar	How many connections to the LDAP server are opened in advance
authentication_ldap_simple_log_status	integer	8.0.11			1	1	6		?	?	no	sysvar	How much the error log tells about logins by LDAP
authentication_ldap_simple_max_pool_size	integer	8.0.11			1000	0	32767		?	?	no	sysvar	How many connections to the LDAP server are kept at most
authentication_ldap_simple_referral	boolean	8.0.20			?	?	?	?	?	?	no	sysvar	Whether a search goes on at another server when the LDAP server refers to it
authentication_ldap_simple_server_host	string	8.0.11							?	?	no	sysvar	The host name or address of the LDAP server
authentication_ldap_simple_server_port	integer	8.0.11			389	1	32376		yes	global	no	sysvar	The port of the LDAP server
authentication_ldap_simple_tls	boolean	8.0.11			?	?	?	?	?	?	no	sysvar	Whether connections to the LDAP server are encrypted
authentication_ldap_simple_user_search_attr	string	8.0.11			?	?	?	?	?	?	no	sysvar	The attribute that holds the names of users in the LDAP directory
authentication_windows_log_level	integer	8.0.11			2	0	4		?	?	no	sysvar	How much the error log tells about logins with Windows accounts
authentication_windows_use_principal_name	boolean	8.0.11			?	?	?	?	?	?	no	sysvar	Whether clients that log in with Windows accounts are told the name of the server's own account
auto_generate_certs	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the server makes certificates and keys for encrypted connections if it finds none
auto_increment_increment	integer	5.0.2			1	1	65535		yes	global, session	yes	sysvar	The step between two values of an AUTO_INCREMENT column
auto_increment_offset	integer	?	?	?	1	?	?	?	yes	global, session	yes	sysvar	The value from which AUTO_INCREMENT columns start to count
autocommit	boolean				ON				yes	global, session	no	sysvar	Whether each statement is committed as soon as it has ended
automatic_sp_privileges	boolean	?	?	?	ON	?	?	?	yes	global	no	sysvar	Whether whoever creates a routine may change and run it
avoid_temporal_upgrade	boolean	5.7.6	5.7.6		OFF				yes	global	no	sysvar	Whether ALTER TABLE leaves columns for times in their former format
back_log	integer				-1	1	65535		no	global	no	sysvar	How many connection requests may wait while the server accepts another one
backup_elevation	boolean	6.0.14			?	?	?	?	?	?	no	sysvar	Whether a backup may use more rights than its user has
backup_history_log	boolean	6.0.8			?	?	?	?	?	?	no	sysvar	Whether finished backups and restores are logged
backup_history_log_file	filename	6.0.8			?	?	?	?	?	?	no	sysvar	The file in which finished backups and restores are logged
backup_progress_log	boolean	6.0.8			?	?	?	?	?	?	no	sysvar	Whether the progress of backups and restores is logged
backup_progress_log_file	filename	6.0.8			?	?	?	?	?	?	no	sysvar	The file in which the progress of backups and restores is logged
backup_wait_timeout	integer	6.0.7			50	0	2147483		yes	session	no	sysvar	How many seconds a backup and statements that change definitions wait for each other
backupdir	dirname	6.0.7							?	?	no	sysvar	The directory of backups that name no other
basedir	dirname				parent of ostrad installation directory				no	global	no	sysvar	The directory in which the server is installed
big_tables	boolean				OFF	?	?	?	yes	global, session	no	sysvar	Whether temporary tables are always kept on disk
bind_address	string	?	?	?	*				no	global	no	sysvar	The addresses on which the server listens for connections
binlog_format	enumeration	?	?	?	ROW	?	?	?	yes	global, session	no	sysvar	Whether the binary log holds statements, changed rows or a mixture of both
binlog_encryption	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the files of the binary log are encrypted
binlog_rotate_encryption_master_key_at_startup	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the encrypted binary log gets a new main key each time the server starts
Binlog_cache_disk_use	integer	4.1.2							no		no	statvar	The number of transactions that did not fit into the binary log's cache and used a temporary file
binlog_cache_size	integer				32768	4096	18446744073709551615		yes	global	no	sysvar	The memory that each session has for the changes of a transaction before they go to the binary log
Binlog_cache_use	integer	4.1.2							no		no	statvar	The number of transactions that used the binary log's cache
binlog_checksum	string	?	?	?	?	?	?	?	?	?	no	sysvar	The kind of checksum that the events of the binary log carry
binlog_direct_non_transactional_updates	boolean	6.0.14			?	?	?	?	?	?	no	sysvar	Whether changes to non-transactional tables go to the binary log at once, not with their transaction
binlog_error_action	enumeration	?	?	?	ABORT_SERVER			?	?	?	no	sysvar	What the server does when it cannot write the binary log
binlog_expire_logs_seconds	integer	?	?	?	2592000	0	4294967295		yes	global	no	sysvar	After how many seconds the files of the binary log are deleted
binlog_group_commit_sync_delay	integer	?	?	?	0				?	?	no	sysvar	How many microseconds the server waits for more commits before it flushes the binary log to disk
binlog_group_commit_sync_no_delay_count	integer	?	?	?	0				?	?	no	sysvar	How many waiting commits cut binlog_group_commit_sync_delay short; 0 means that none do
binlog_gtid_simple_recovery	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether only the first and the last file of the binary log are searched for executed transactions at the start
binlog_max_flush_queue_time	integer	5.6.6	5.7.9		0				?	?	no	sysvar	How many microseconds transactions are gathered before they go to the binary log together
binlog_order_commits	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether transactions are committed in the order in which the binary log has them
binlog_row_image	enumeration	?	?	?	full			full;minimal;noblob	?	?	no	sysvar	Which columns of a changed row go to the binary log
binlog_row_metadata	enumeration	?	?	?	MINIMAL			?	?	?	no	sysvar	How much the binary log tells about the columns of changed tables
binlog_row_value_options	set	8.0.3			''			PARTIAL_JSON	yes	global, session	no	sysvar	Whether the binary log may hold only the changed parts of JSON values
binlog_rows_query_log_events	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the binary log also holds the statements behind changed rows
Binlog_stmt_cache_disk_use	integer	?	?	?					no		no	statvar	The number of non-transactional statements that did not fit into the binary log's cache and used a temporary file
binlog_stmt_cache_size	integer	?	?	?	32768	4096	18446744073709551615		?	?	no	sysvar	The memory that each session has for non-transactional statements before they go to the binary log
Binlog_stmt_cache_use	integer	?	?	?					no		no	statvar	The number of non-transactional statements that used the binary log's cache
binlog_transaction_compression	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether transactions are compressed in the binary log
binlog_transaction_compression_level_zstd	integer	?	?	?	3				?	?	no	sysvar	How strongly transactions are compressed in the binary log
binlog_transaction_dependency_tracking	enumeration	?	?	?	?	?	?	?	?	?	no	sysvar	How the server finds out which transactions a replica may apply at the same time
binlog_transaction_dependency_history_size	integer	?	?	?	25000				?	?	no	sysvar	How many changed rows the server remembers to find out which transactions depend on each other
binlogging_impossible_mode	enumeration	5.7.5	5.6.22	5.7.6	IGNORE_ERROR			IGNORE_ERROR;ABORT_SERVER	yes	global, session	no	sysvar	The former name of binlog_error_action
block_encryption_mode	string	?	?	?	aes-128-ecb				?	?	no	sysvar	The cipher that AES_ENCRYPT() and AES_DECRYPT() use
bootstrap			5.7.6	8.0.0					no		no	option_ostrad_bootstrap	Whether the server starts only to create its own tables
bulk_insert_buffer_size	integer				8388608	0	18446744073709551615		yes	global, session	yes	sysvar	The memory that each session has for inserting many rows at once
Bytes_received	integer								no		no	statvar	The number of bytes that have come from clients
Bytes_sent	integer								no		no	statvar	The number of bytes that have gone to clients
caching_sha2_password_auto_generate_rsa_keys	boolean	8.0.4			ON				no	global	no	sysvar	Whether the server makes the keys for encrypting passwords if it finds none
caching_sha2_password_private_key_path	filename	8.0.3			private_key.pem				no	global	no	sysvar	The file with the private key with which the server decrypts passwords
caching_sha2_password_public_key_path	filename	8.0.3			public_key.pem				no	global	no	sysvar	The file with the public key with which clients encrypt passwords
Caching_sha2_password_rsa_public_key	string	8.0.4							no		no	statvar	The public key with which clients encrypt passwords
character_set_filesystem	string	5.1.6			binary				yes	global, session	no	sysvar	The character set in which names of files are written
character_set_server	string	4.1.3			utf8mb4				yes	global, session	no	sysvar	The default character set of new databases
character_sets_dir	dirname	4.1.2							no	global	no	sysvar	The directory of the character sets
character_set	string		4.1.1						no	global	no	sysvar	The server's character set, before character_set_server and the others took its place
character_set_client	string	4.1.1			utf8mb4				yes	global, session	no	sysvar	The character set in which the client sends its statements
character_set_connection	string	4.1.1			utf8mb4				yes	global, session	no	sysvar	The character set into which statements are converted, and that of texts without one of their own
character_set_database	string	4.1.1			utf8mb4				yes	global, session	no	sysvar	The character set of the default database
character_set_results	string	4.1.1			utf8mb4				yes	global, session	no	sysvar	The character set in which results are sent to the client
character_set_system	string	4.1.1			utf8				no	global	no	sysvar	The character set in which the server keeps names
check_proxy_users	boolean	?	?	?	OFF				yes	global	no	sysvar	Whether the server itself lets accounts stand for others
chroot	dirname								no		no	option_ostrad_chroot	The directory that is the root of all files for the server
collation_server	string	4.1.1			utf8mb4_0900_ai_ci				yes	global, session	no	sysvar	The default collation of new databases
collation_connection	string	4.1.1							yes	global, session	no	sysvar	The collation by which texts in statements are compared
collation_database	string	4.1.1			utf8mb4_0900_ai_ci				yes	global, session	no	sysvar	The collation of the default database
Com_admin_commands	integer								no		no	statvar_Com_xxx	The number of administrative commands
Com_alter_db	integer								no		no	statvar_Com_xxx	The number of ALTER DATABASE statements
Com_alter_db_upgrade	integer			8.0.0					no		no	statvar_Com_xxx	The number of ALTER DATABASE … UPGRADE statements
Com_alter_event	integer								no		no	statvar_Com_xxx	The number of ALTER EVENT statements
Com_alter_function	integer								no		no	statvar_Com_xxx	The number of ALTER FUNCTION statements
Com_alter_procedure	integer								no		no	statvar_Com_xxx	The number of ALTER PROCEDURE statements
Com_alter_resource_group	integer	8.0.3							no		no	statvar_Com_xxx	The number of ALTER RESOURCE GROUP statements
Com_alter_server	integer								no		no	statvar_Com_xxx	The number of ALTER SERVER statements
Com_alter_table	integer								no		no	statvar_Com_xxx	The number of ALTER TABLE statements
Com_alter_tablespace	integer								no		no	statvar_Com_xxx	The number of ALTER TABLESPACE statements
Com_alter_user	integer	5.6.6							no		no	statvar_Com_xxx	The number of ALTER USER statements
Com_alter_user_default_role	integer	8.0.0							no		no	statvar_Com_xxx	The number of ALTER USER … DEFAULT ROLE statements
Com_analyze	integer								no		no	statvar_Com_xxx	The number of ANALYZE TABLE statements
Com_assign_to_keycache	integer								no		no	statvar_Com_xxx	The number of CACHE INDEX statements
Com_backup	integer								no		no	statvar_Com_xxx	The number of BACKUP statements
Com_backup_table	integer								no		no	statvar_Com_xxx	The number of BACKUP TABLE statements
Com_begin	integer								no		no	statvar_Com_xxx	The number of BEGIN statements
Com_binlog	integer								no		no	statvar_Com_xxx	The number of BINLOG statements
Com_call_procedure	integer	5.1.19							no		no	statvar_Com_xxx	The number of calls of stored procedures
Com_change_db	integer								no		no	statvar_Com_xxx	The number of USE statements
Com_change_master	integer								no		no	statvar_Com_xxx	The number of CHANGE MASTER TO statements
Com_change_repl_filter	integer	5.7.3							no		no	statvar_Com_xxx	The number of CHANGE REPLICATION FILTER statements
Com_check	integer								no		no	statvar_Com_xxx	The number of CHECK TABLE statements
Com_checksum	integer								no		no	statvar_Com_xxx	The number of CHECKSUM TABLE statements
Com_clone	integer	8.0.2							no		no	statvar_Com_xxx	The number of CLONE statements
Com_commit	integer								no		no	statvar_Com_xxx	The number of COMMIT statements
Com_create_db	integer								no		no	statvar_Com_xxx	The number of CREATE DATABASE statements
Com_create_event	integer								no		no	statvar_Com_xxx	The number of CREATE EVENT statements
Com_create_function	integer								no		no	statvar_Com_xxx	The number of CREATE FUNCTION statements
Com_create_index	integer								no		no	statvar_Com_xxx	The number of CREATE INDEX statements
Com_create_procedure	integer								no		no	statvar_Com_xxx	The number of CREATE PROCEDURE statements
Com_create_resource_group	integer	8.0.3							no		no	statvar_Com_xxx	The number of CREATE RESOURCE GROUP statements
Com_drop_resource_group	integer	8.0.3							no		no	statvar_Com_xxx	The number of DROP RESOURCE GROUP statements
Com_set_resource_group	integer	8.0.3							no		no	statvar_Com_xxx	The number of SET RESOURCE GROUP statements
Com_create_role	integer	8.0.0							no		no	statvar_Com_xxx	The number of CREATE ROLE statements
Com_create_server	integer								no		no	statvar_Com_xxx	The number of CREATE SERVER statements
Com_create_table	integer								no		no	statvar_Com_xxx	The number of CREATE TABLE statements
Com_create_trigger	integer								no		no	statvar_Com_xxx	The number of CREATE TRIGGER statements
Com_create_udf	integer								no		no	statvar_Com_xxx	The number of CREATE FUNCTION statements for loadable functions
Com_create_user	integer	5.0.30							no		no	statvar_Com_xxx	The number of CREATE USER statements
Com_create_view	integer								no		no	statvar_Com_xxx	The number of CREATE VIEW statements
Com_dealloc_sql	integer								no		no	statvar_Com_xxx	The number of DEALLOCATE PREPARE statements
Com_delete	integer								no		no	statvar_Com_xxx	The number of DELETE statements
Com_delete_multi	integer								no		no	statvar_Com_xxx	The number of DELETE statements for several tables
Com_do	integer								no		no	statvar_Com_xxx	The number of DO statements
Com_drop_db	integer								no		no	statvar_Com_xxx	The number of DROP DATABASE statements
Com_drop_event	integer								no		no	statvar_Com_xxx	The number of DROP EVENT statements
Com_drop_function	integer								no		no	statvar_Com_xxx	The number of DROP FUNCTION statements
Com_drop_index	integer								no		no	statvar_Com_xxx	The number of DROP INDEX statements
Com_drop_procedure	integer								no		no	statvar_Com_xxx	The number of DROP PROCEDURE statements
Com_drop_role	integer	8.0.0							no		no	statvar_Com_xxx	The number of DROP ROLE statements
Com_drop_server	integer								no		no	statvar_Com_xxx	The number of DROP SERVER statements
Com_drop_table	integer								no		no	statvar_Com_xxx	The number of DROP TABLE statements
Com_drop_trigger	integer								no		no	statvar_Com_xxx	The number of DROP TRIGGER statements
Com_drop_user	integer								no		no	statvar_Com_xxx	The number of DROP USER statements
Com_drop_view	integer								no		no	statvar_Com_xxx	The number of DROP VIEW statements
Com_empty_query	integer								no		no	statvar_Com_xxx	The number of empty statements
Com_execute_sql	integer								no		no	statvar_Com_xxx	The number of EXECUTE statements
Com_explain_other	integer	5.7.2							no		no	statvar_Com_xxx	The number of EXPLAIN FOR CONNECTION statements
Com_flush	integer								no		no	statvar_Com_xxx	The number of FLUSH statements
Com_get_diagnostics	integer	5.6.4							no		no	statvar_Com_xxx	The number of GET DIAGNOSTICS statements
Com_grant	integer								no		no	statvar_Com_xxx	The number of GRANT statements
Com_grant_roles	integer	8.0.0							no		no	statvar_Com_xxx	The number of GRANT statements for roles
Com_group_replication_start	integer	5.7.6							no		no	statvar_Com_xxx	The number of START GROUP_REPLICATION statements
Com_group_replication_stop	integer	5.7.6							no		no	statvar_Com_xxx	The number of STOP GROUP_REPLICATION statements
Com_ha_close	integer								no		no	statvar_Com_xxx	The number of HANDLER CLOSE statements
Com_ha_open	integer								no		no	statvar_Com_xxx	The number of HANDLER OPEN statements
Com_ha_read	integer								no		no	statvar_Com_xxx	The number of HANDLER READ statements
Com_help	integer								no		no	statvar_Com_xxx	The number of HELP statements
Com_insert	integer								no		no	statvar_Com_xxx	The number of INSERT statements
Com_insert_select	integer								no		no	statvar_Com_xxx	The number of INSERT … SELECT statements
Com_install_component	integer	8.0.0							no		no	statvar_Com_xxx	The number of INSTALL COMPONENT statements
Com_install_plugin	integer								no		no	statvar_Com_xxx	The number of INSTALL PLUGIN statements
Com_kill	integer								no		no	statvar_Com_xxx	The number of KILL statements
Com_load	integer								no		no	statvar_Com_xxx	The number of LOAD DATA statements
Com_load_master_data	integer		4.1.22						no		no	statvar_Com_xxx	The number of LOAD MASTER DATA statements
Com_load_master_table	integer		4.1.22						no		no	statvar_Com_xxx	The number of LOAD MASTER TABLE statements
Com_lock_tables	integer								no		no	statvar_Com_xxx	The number of LOCK TABLES statements
Com_optimize	integer								no		no	statvar_Com_xxx	The number of OPTIMIZE TABLE statements
Com_preload_keys	integer								no		no	statvar_Com_xxx	The number of LOAD INDEX INTO CACHE statements
Com_prepare_sql	integer								no		no	statvar_Com_xxx	The number of PREPARE statements
Com_purge	integer								no		no	statvar_Com_xxx	The number of PURGE BINARY LOGS statements
Com_purge_before_date	integer								no		no	statvar_Com_xxx	The number of PURGE BINARY LOGS statements up to a date
Com_purge_bup_log	integer								no		no	statvar_Com_xxx	The number of PURGE BUP LOG statements
Com_release_savepoint	integer								no		no	statvar_Com_xxx	The number of RELEASE SAVEPOINT statements
Com_rename_table	integer								no		no	statvar_Com_xxx	The number of RENAME TABLE statements
Com_rename_user	integer								no		no	statvar_Com_xxx	The number of RENAME USER statements
Com_repair	integer								no		no	statvar_Com_xxx	The number of REPAIR TABLE statements
Com_replace	integer								no		no	statvar_Com_xxx	The number of REPLACE statements
Com_replace_select	integer								no		no	statvar_Com_xxx	The number of REPLACE … SELECT statements
Com_reset	integer								no		no	statvar_Com_xxx	The number of RESET statements
Com_resignal	integer								no		no	statvar_Com_xxx	The number of RESIGNAL statements
Com_restart	integer	8.0.4							no		no	statvar_Com_xxx	The number of RESTART statements
Com_restore	integer								no		no	statvar_Com_xxx	The number of RESTORE statements
Com_restore_table	integer								no		no	statvar_Com_xxx	The number of RESTORE TABLE statements
Com_revoke	integer								no		no	statvar_Com_xxx	The number of REVOKE statements
Com_revoke_all	integer								no		no	statvar_Com_xxx	The number of REVOKE ALL statements
Com_revoke_roles	integer	8.0.0							no		no	statvar_Com_xxx	The number of REVOKE statements for roles
Com_rollback	integer								no		no	statvar_Com_xxx	The number of ROLLBACK statements
Com_rollback_to_savepoint	integer								no		no	statvar_Com_xxx	The number of ROLLBACK TO SAVEPOINT statements
Com_savepoint	integer								no		no	statvar_Com_xxx	The number of SAVEPOINT statements
Com_select	integer								no		no	statvar_Com_xxx	The number of SELECT statements
Com_set_option	integer								no		no	statvar_Com_xxx	The number of SET statements
Com_set_role	integer	8.0.0							no		no	statvar_Com_xxx	The number of SET ROLE statements
Com_show_authors	integer								no		no	statvar_Com_xxx	The number of SHOW AUTHORS statements
Com_show_binlog_events	integer								no		no	statvar_Com_xxx	The number of SHOW BINLOG EVENTS statements
Com_show_binlogs	integer								no		no	statvar_Com_xxx	The number of SHOW BINARY LOGS statements
Com_show_charsets	integer								no		no	statvar_Com_xxx	The number of SHOW CHARACTER SET statements
Com_show_collations	integer								no		no	statvar_Com_xxx	The number of SHOW COLLATION statements
Com_show_column_types	integer								no		no	statvar_Com_xxx	The number of SHOW COLUMN TYPES statements
Com_show_contributors	integer								no		no	statvar_Com_xxx	The number of SHOW CONTRIBUTORS statements
Com_show_create_db	integer								no		no	statvar_Com_xxx	The number of SHOW CREATE DATABASE statements
Com_show_create_event	integer								no		no	statvar_Com_xxx	The number of SHOW CREATE EVENT statements
Com_show_create_func	integer								no		no	statvar_Com_xxx	The number of SHOW CREATE FUNCTION statements
Com_show_create_proc	integer								no		no	statvar_Com_xxx	The number of SHOW CREATE PROCEDURE statements
Com_show_create_table	integer								no		no	statvar_Com_xxx	The number of SHOW CREATE TABLE statements
Com_show_create_trigger	integer								no		no	statvar_Com_xxx	The number of SHOW CREATE TRIGGER statements
Com_show_create_user	integer	5.7.6							no		no	statvar_Com_xxx	The number of SHOW CREATE USER statements
Com_show_databases	integer								no		no	statvar_Com_xxx	The number of SHOW DATABASES statements
Com_show_engine_logs	integer								no		no	statvar_Com_xxx	The number of SHOW ENGINE LOGS statements
Com_show_engine_mutex	integer								no		no	statvar_Com_xxx	The number of SHOW ENGINE MUTEX statements
Com_show_engine_status	integer								no		no	statvar_Com_xxx	The number of SHOW ENGINE STATUS statements
Com_show_errors	integer								no		no	statvar_Com_xxx	The number of SHOW ERRORS statements
Com_show_events	integer								no		no	statvar_Com_xxx	The number of SHOW EVENTS statements
Com_show_fields	integer								no		no	statvar_Com_xxx	The number of SHOW COLUMNS statements
Com_show_function_code	integer								no		no	statvar_Com_xxx	The number of SHOW FUNCTION CODE statements
Com_show_function_status	integer								no		no	statvar_Com_xxx	The number of SHOW FUNCTION STATUS statements
Com_show_grants	integer								no		no	statvar_Com_xxx	The number of SHOW GRANTS statements
Com_show_korbe_status	integer								no		no	statvar_Com_xxx	The number of SHOW KORBE STATUS statements
Com_show_keys	integer								no		no	statvar_Com_xxx	The number of SHOW INDEX statements
Com_show_logs	integer			5.1.3					no		no	statvar_Com_xxx	The number of SHOW LOGS statements
Com_show_master_status	integer								no		no	statvar_Com_xxx	The number of SHOW MASTER STATUS statements
Com_show_tovek_status	integer								no		no	statvar_Com_xxx	The number of SHOW TOVEK STATUS statements
Com_show_new_master	integer			5.6.2					no		no		The number of SHOW NEW MASTER statements
Com_show_open_tables	integer								no		no	statvar_Com_xxx	The number of SHOW OPEN TABLES statements
Com_show_plugins	integer								no		no	statvar_Com_xxx	The number of SHOW PLUGINS statements
Com_show_privileges	integer								no		no	statvar_Com_xxx	The number of SHOW PRIVILEGES statements
Com_show_procedure_code	integer								no		no	statvar_Com_xxx	The number of SHOW PROCEDURE CODE statements
Com_show_procedure_status	integer								no		no	statvar_Com_xxx	The number of SHOW PROCEDURE STATUS statements
Com_show_processlist	integer								no		no	statvar_Com_xxx	The number of SHOW PROCESSLIST statements
Com_show_profile	integer	6.0.5							no		no	statvar_Com_xxx	The number of SHOW PROFILE statements
Com_show_profiles	integer	6.0.5							no		no	statvar_Com_xxx	The number of SHOW PROFILES statements
Com_show_relaylog_events	integer								no		no	statvar_Com_xxx	The number of SHOW RELAYLOG EVENTS statements
Com_show_slave_hosts	integer								no		no	statvar_Com_xxx	The number of SHOW SLAVE HOSTS statements
Com_show_slave_status	integer								no		no	statvar_Com_xxx	The number of SHOW SLAVE STATUS statements
Com_show_slave_status_nonblocking	integer	5.7.0		5.7.6					no		no		The number of SHOW SLAVE STATUS NONBLOCKING statements
Com_show_status	integer								no		no	statvar_Com_xxx	The number of SHOW STATUS statements
Com_show_storage_engines	integer								no		no	statvar_Com_xxx	The number of SHOW ENGINES statements
Com_show_table_status	integer								no		no	statvar_Com_xxx	The number of SHOW TABLE STATUS statements
Com_show_tables	integer								no		no	statvar_Com_xxx	The number of SHOW TABLES statements
Com_show_triggers	integer								no		no	statvar_Com_xxx	The number of SHOW TRIGGERS statements
Com_show_variables	integer								no		no	statvar_Com_xxx	The number of SHOW VARIABLES statements
Com_show_warnings	integer								no		no	statvar_Com_xxx	The number of SHOW WARNINGS statements
Com_shutdown	integer	5.7.9							no		no	statvar_Com_xxx	The number of SHUTDOWN statements
Com_signal	integer								no		no	statvar_Com_xxx	The number of SIGNAL statements
Com_slave_start	integer								no		no	statvar_Com_xxx	The number of START REPLICA statements
Com_slave_stop	integer								no		no	statvar_Com_xxx	The number of STOP REPLICA statements
Com_stmt_close	integer	5.0.8							no		no	statvar_Com_xxx	The number of prepared statements that were closed
Com_stmt_execute	integer	5.0.8							no		no	statvar_Com_xxx	The number of prepared statements that were executed
Com_stmt_fetch	integer	5.0.8							no		no	statvar_Com_xxx	The number of fetches from prepared statements
Com_stmt_prepare	integer	5.0.8							no		no	statvar_Com_xxx	The number of statements that were prepared
Com_stmt_reprepare	integer	6.0.6							no		no	statvar_Com_xxx	How often the server has prepared a statement again by itself
Com_stmt_reset	integer	5.0.8							no		no	statvar_Com_xxx	The number of prepared statements that were reset
Com_stmt_send_long_data	integer	5.0.8							no		no	statvar_Com_xxx	How often long values were sent for prepared statements
Com_truncate	integer								no		no	statvar_Com_xxx	The number of TRUNCATE TABLE statements
Com_uninstall_component	integer	8.0.0							no		no	statvar_Com_xxx	The number of UNINSTALL COMPONENT statements
Com_uninstall_plugin	integer								no		no	statvar_Com_xxx	The number of UNINSTALL PLUGIN statements
Com_unlock_tables	integer								no		no	statvar_Com_xxx	The number of UNLOCK TABLES statements
Com_update	integer								no		no	statvar_Com_xxx	The number of UPDATE statements
Com_update_multi	integer								no		no	statvar_Com_xxx	The number of UPDATE statements for several tables
Com_xa_commit	integer								no		no	statvar_Com_xxx	The number of XA COMMIT statements
Com_xa_end	integer								no		no	statvar_Com_xxx	The number of XA END statements
Com_xa_prepare	integer								no		no	statvar_Com_xxx	The number of XA PREPARE statements
Com_xa_recover	integer								no		no	statvar_Com_xxx	The number of XA RECOVER statements
Com_xa_rollback	integer								no		no	statvar_Com_xxx	The number of XA ROLLBACK statements
Com_xa_start	integer								no		no	statvar_Com_xxx	The number of XA START statements
completion_type	enumeration	5.0.3			NO_CHAIN			NO_CHAIN;CHAIN;RELEASE;0;1;2	yes	global, session	no	sysvar	Whether a new transaction begins, or the connection ends, after COMMIT and ROLLBACK
Compression	integer	5.0.16	8.0.18						no		no	statvar	Whether the connection is compressed
Compression_algorithm	string	8.0.18							no		no	statvar	The algorithm by which the connection is compressed
Compression_level	integer	8.0.18							no		no	statvar	How strongly the connection is compressed
concurrent_insert	enumeration				AUTO			NEVER;AUTO;ALWAYS;0;1;2	yes	global	no	sysvar	Whether rows can be added to a table that is being read
Connection_control_delay_generated	integer	8.0.1							no		no	statvar	How often the answer to a failed attempt to connect was delayed
connection_control_failed_connections_threshold	integer	8.0.1			3	0	2147483647		yes	global	no	sysvar	How many attempts to connect may fail in a row before further ones are delayed; 0 stands for any number
connection_control_max_connection_delay	integer	8.0.1			2147483647	1000	2147483647		?	global	no	sysvar	The longest delay, in milliseconds, after failed attempts to connect
connection_control_min_connection_delay	integer	8.0.1			1000	1000	2147483647		?	global	no	sysvar	The shortest delay, in milliseconds, after failed attempts to connect
connect_timeout	integer				10	2	31536000		yes	global	no	sysvar	How many seconds the server waits for the first packet of a new connection
Connection_errors_accept	integer	5.6.5							no		no	statvar	The number of errors while the server accepted a connection on its port
Connection_errors_internal	integer	5.6.5							no		no	statvar	The number of connections that were refused because of an error within the server
Connection_errors_max_connections	integer	5.6.5							no		no	statvar	The number of connections that were refused because max_connections was reached
Connection_errors_peer_address	integer	5.6.5							no		no	statvar	The number of errors while the server looked for the address of a client
Connection_errors_select	integer	5.6.5							no		no	statvar	The number of errors while the server waited for connections on its port
Connection_errors_tcpwrap	integer	5.6.5							no		no	statvar	The number of connections that the system's TCP wrapper has refused
Connections	integer								no		no	statvar	The number of attempts to connect, successful or not
platforms	boolean	5.5.3			OFF				no		no	option_ostrad_super-large-pages	Whether the server can use super large pages of memory
core_file	boolean	?	?	?	OFF				no	global	no	sysvar	Whether the server writes its memory to a file when it crashes
Created_tmp_disk_tables	integer								no		no	statvar	The number of internal temporary tables that were created on disk
Created_tmp_files	integer								no		no	statvar	The number of temporary files that were created
Created_tmp_tables	integer								no		no	statvar	The number of internal temporary tables that were created
create_admin_listener_thread	boolean	8.0.14			OFF				no	global	no	sysvar	Whether a thread of its own listens for administrative connections
create_old_temporals	boolean	5.6.25-tovek-7.4.7	5.6.25-tovek-7.4.7	5.7.0	OFF				no	global	no	sysvar	Whether new columns for times are stored in the former format
cte_max_recursion_depth	integer	8.0.3			1000	0	4294967295		yes	global, session	no	sysvar	How often a recursive common table expression may repeat itself
Current_tls_ca	filename	8.0.16							no		no	statvar	The file with trusted authorities that holds for new connections
Current_tls_capath	dirname	8.0.16							no		no	statvar	The directory with trusted authorities that holds for new connections
Current_tls_cert	filename	8.0.16							no		no	statvar	The file with the server's certificate that holds for new connections
Current_tls_cipher	string	8.0.16							no		no	statvar	The ciphers that new connections may use
Current_tls_ciphersuites	string	8.0.16							no		no	statvar	The ciphers for TLS 1.3 that new connections may use
Current_tls_crl	filename	8.0.16							no		no	statvar	The file with revoked certificates that holds for new connections
Current_tls_crlpath	dirname	8.0.16							no		no	statvar	The directory with revoked certificates that holds for new connections
Current_tls_key	filename	8.0.16							no		no	statvar	The file with the server's private key that holds for new connections
Current_tls_version	string	8.0.16							no		no	statvar	The protocols that new encrypted connections may use
daemon_memcached_enable_binlog	boolean	5.6.6			OFF				no	global	no	sysvar	Whether changes made through memcached go to the binary log
daemon_memcached_engine_lib_name	filename	5.6.6			korbe_engine.so				no	global	no	sysvar	The library that connects memcached with the storage engine
daemon_memcached_engine_lib_path	dirname	5.6.6			NULL				no	global	no	sysvar	The directory of the library that connects memcached with the storage engine
daemon_memcached_option	string	5.6.6							no	global	no	sysvar	The options with which the memcached service is started
daemon_memcached_r_batch_size	integer	5.6.6			1				no	global	no	sysvar	After how many reads through memcached a new transaction begins
daemon_memcached_w_batch_size	integer	5.6.6			1				no	global	no	sysvar	After how many changes through memcached the transaction is committed
daemonize	boolean	5.7.6			OFF				no		no	option_ostrad_daemonize	Whether the server runs in the background
datadir	dirname								?	global	no	sysvar	The directory of the data
date_format	string			8.0.3					?	global	no	sysvar	Unused; once meant for the format of dates
datetime_format	string			8.0.3					?	global	no	sysvar	Unused; once meant for the format of dates with times
debug	string				d:t:i:O,\ostrad.trace				yes	global, session	no	option_ostrad_debug	What a server built for debugging records, and in which file
debug_sync	string	6.0.6							yes	session	no	sysvar	For tests: where threads stop and wait for each other
default_collation_for_utf8mb4	enumeration	8.0.11						utf8mb4_0900_ai_ci;utf8mb4_general_ci	yes	global, session	no	sysvar	The collation of utf8mb4 where none is named
default_storage_engine	enumeration	4.1.2			Glisk				yes	global, session	no	sysvar	The storage engine of new tables where none is named
default_table_encryption	boolean	8.0.16			OFF				yes	global, session	yes	sysvar	Whether new databases and tablespaces are encrypted where nothing is said of it
default_authentication_plugin	enumeration	5.7.2			caching_sha2_password			ostra_native_password;sha256_password;caching_sha2_password	no	global	no	sysvar	The plugin by which new accounts log in when none is named
default_password_lifetime	integer	?	?	?	0				yes	global	no	sysvar	After how many days a password expires; 0 stands for never
default_tmp_storage_engine	enumeration	5.6.3			Korbe				yes	global, session	yes	sysvar	The storage engine of new temporary tables where none is named
default_week_format	integer				0	0	7		yes	global, session	no	sysvar	How WEEK() counts when it is told no mode
delay_key_write	enumeration				ON			ON;OFF;ALL	yes	global	no	sysvar	Which Glisk tables write changes of their indexes only when they are closed
Delayed_errors	integer		5.6.7						no		no	statvar	The number of delayed rows that could not be inserted
delayed_insert_limit	integer		5.6.7		100	1	18446744073709551615		yes	global	no	sysvar	After how many delayed rows waiting queries have their turn
Delayed_insert_threads	integer		5.6.7						no		no	statvar	The number of threads that insert delayed rows
delayed_insert_timeout	integer		5.6.7		300				yes	global	no	sysvar	How many seconds a thread for delayed inserts waits for more rows before it ends
delayed_queue_size	integer		5.6.7		1000	1	18446744073709551615		yes	global	no	sysvar	How many delayed rows may wait for each table
Delayed_writes	integer		5.6.7						no		no	statvar	The number of delayed rows that were inserted
disable_gtid_unsafe_statements	boolean	5.6.5		5.6.9	OFF				no	global	no	sysvar	The former name of enforce_gtid_consistency
disabled_storage_engines	string	5.7.8			empty string				no	global	no	sysvar	The storage engines with which no table can be created
disconnect_on_expired_password	boolean	?	?	?	ON				yes	global	no	sysvar	Whether clients that cannot set a new password are turned away once it has expired
div_precision_increment	integer	5.0.6			4				yes	global, session	yes	sysvar	By how many decimals a division is more precise than its first operand
dragnet.log_error_filter_rules	string	8.0.4			IF prio>=INFORMATION THEN drop. IF EXISTS source_line THEN unset source_line.				yes	global	no	sysvar	The rules by which events for the error log are filtered
dragnet.Status	string	8.0.12							no		no	statvar	The result of the last change of the filter rules
end_markers_in_json	boolean	5.6.5			OFF				yes	global, session	yes	sysvar	Whether the optimizer's JSON texts name each part again where it ends
enforce_gtid_consistency	enumeration	5.6.9			OFF			OFF;ON;WARN	yes	global	no	sysvar	Whether statements that cannot safely be logged with a global identifier are refused, or only warned of
engine_condition_pushdown	boolean	5.0.3	5.5.3	5.6.1	ON				yes	global, session	no	sysvar	Whether storage engines that can do so check conditions on rows themselves
eq_range_index_dive_limit	integer	?	?	?	200	0	4294967295		yes	global, session	yes	sysvar	From how many values in a list on the optimizer uses statistics instead of looking into the index
error_count	integer								no	session	no	sysvar	The number of errors of the last statement
event_scheduler	enumeration	5.1.6			ON			ON;OFF;DISABLED	yes	global	no	sysvar	Whether scheduled events are run
executed_gtids_compression_period	integer	5.7.5		5.7.6	1000	0	4294967295		yes	global	no	sysvar	The former name of gtid_executed_compression_period
expire_logs_days	integer		8.0.3		?	?	?	?	yes	global	no	sysvar	After how many days the files of the binary log are deleted
explicit_defaults_for_timestamp	boolean	5.6.6	5.6.6		ON				yes	global, session	no	sysvar	Whether TIMESTAMP columns are treated like all others when their definition names no default
external_user	string	?	?	?					no	session	no	sysvar	The name that the user has for the authentication plugin, or NULL
federated	integer	6.0.7							no		no	federated-storage-engine	Whether the storage engine for tables on other servers is on
Firewall_access_denied	integer	8.0.11							no		no	statvar	The number of statements that the firewall has refused
Firewall_access_granted	integer	8.0.11							no		no	statvar	The number of statements that the firewall has let through
Firewall_cached_entries	integer	8.0.11							no		no	statvar	The number of statements that the firewall has recorded
flush	boolean				OFF	?	?	?	yes	global	no	sysvar	Whether all changes are written to disk after each statement
Flush_commands	integer								no		no	statvar	How often tables were flushed, by a statement or by the server itself
flush_time	integer				0	0			yes	global	no	sysvar	After how many seconds all tables are closed and written to disk; 0 means never
foreign_key_checks	boolean				ON	?	?	?	yes	global, session	no	sysvar	Whether foreign keys are checked
ft_boolean_syntax	string				+ -><()~*:""&|				yes	global	no	sysvar	The signs that have a meaning in full-text searches IN BOOLEAN MODE
ft_max_word_len	integer					10			no	global	no	sysvar	The length of the longest word in a full-text index
ft_min_word_len	integer				?	?	?	?	no	global	no	sysvar	The length of the shortest word in a full-text index
ft_query_expansion_limit	integer	4.1.1			?	?	?	?	no	global	no	sysvar	How many of the best matches are searched for more words in full-text searches WITH QUERY EXPANSION
ft_stopword_file	filename	?	?	?					no	global	no	sysvar	The file of the words that full-text indexes leave out
gdb	boolean				OFF				no		no	option_ostrad_gdb	Whether a debugger can interrupt the server
general_log	boolean	?	?	?	OFF	?	?	?	yes	global	no	sysvar	Whether all statements are written to the general log
general_log_file	filename	5.1.12			host_name.log				yes	global	no	sysvar	The file of the general log
generated_random_password_length	integer	8.0.18			20	?	?	?	yes	global, session	no	sysvar	How many characters the passwords have that the server makes up
group_concat_max_len	integer	4.1.10			1024				yes	global, session	yes	sysvar	How many bytes GROUP_CONCAT() can give
gtid_done	string	5.6.5		5.6.9					no	global, session	no	sysvar	The former name of gtid_executed
gtid_executed	string	?	?	?					no	global	no	sysvar	The transactions that the server has executed
gtid_executed_compression_period	integer	5.7.6			1000	0	4294967295		yes	global	no	sysvar	After how many transactions the table of executed global identifiers is compressed; 0 stands for never
gtid_lost	string	5.6.5		5.6.9					no	global	no	sysvar	The former name of gtid_purged
gtid_mode	enumeration	5.6.5			OFF			OFF;OFF_PERMISSIVE;ON_PERMISSIVE;ON	yes	global	no	sysvar	Whether transactions get global identifiers
gtid_next	enumeration	5.6.5			AUTOMATIC			AUTOMATIC;ANONYMOUS;UUID:NUMBER	yes	session	no	sysvar	How the next transaction gets its global identifier
gtid_owned	string	?	?	?					no	global, session	no	sysvar	The global identifiers of transactions that are being executed
gtid_purged	string	?	?	?					yes	global	no	sysvar	The executed transactions that are no longer in the binary log
Handler_commit	integer								no		no	statvar	The number of requests to commit a transaction
Handler_delete	integer								no		no	statvar	The number of requests to delete a row
Handler_discover	integer								no		no	statvar	How often a storage engine knew a table that was new to the server
Handler_external_lock	integer	5.6.2							no		no	statvar	How often a storage engine was told that the use of a table begins or ends
Handler_mrr_init	integer	5.6.1							no		no	statvar	How often a storage engine read several ranges at once in a way of its own
Handler_prepare	integer	5.0.3							no		no	statvar	The number of requests to prepare a transaction for its commit in two phases
Handler_read_first	integer								no		no	statvar	How often the first entry of an index was read
Handler_read_key	integer								no		no	statvar	The number of requests to read a row by a key
Handler_read_last	integer	5.6.1							no		no	statvar	How often the last entry of an index was read
Handler_read_next	integer								no		no	statvar	The number of requests to read the next row in the order of an index
Handler_read_prev	integer								no		no	statvar	The number of requests to read the previous row in the order of an index
Handler_read_rnd	integer								no		no	statvar	The number of requests to read a row by its position; high when many results are sorted
Handler_read_rnd_next	integer								no		no	statvar	The number of requests to read the next row of a table; high when tables are read whole
Handler_rollback	integer								no		no	statvar	The number of requests to roll back a transaction
Handler_savepoint	integer	5.0.3							no		no	statvar	The number of requests to set a savepoint
Handler_savepoint_rollback	integer	5.0.3							no		no	statvar	The number of requests to roll back to a savepoint
Handler_update	integer								no		no	statvar	The number of requests to change a row
Handler_write	integer								no		no	statvar	The number of requests to add a row
have_archive	boolean	4.1.13		5.1.14					no	global	no	sysvar	Whether the server has the storage engine for archived rows
have_blackhole_engine	boolean	4.1.11		5.1.14					no	global	no	sysvar	Whether the server has the storage engine that takes rows but keeps none
have_community_features	boolean	5.1.24							no	global	no	sysvar	Whether the server can profile statements
have_compress	boolean	4.1.1							no	global	no	sysvar	Whether the server has COMPRESS() and UNCOMPRESS()
have_crypt	boolean	4.1.10	5.7.6	8.0.3					no	global	no	sysvar	Whether the server has ENCRYPT()
have_csv	boolean	4.1.14		5.6.1					no	global	no	sysvar	Whether the server has the storage engine for CSV files
have_dynamic_loading	boolean	5.1.10							no	global	no	sysvar	Whether the server can load plugins
have_example_engine	boolean	4.1.14		5.1.14					no	global	no	sysvar	Whether the server has the storage engine that is an example for developers
have_federated_engine	boolean	5.0.6		5.1.14					no	global	no	sysvar	Whether the server has the storage engine for tables on other servers
have_geometry	boolean	4.1.13							no	global	no	sysvar	Whether the server has spatial types
have_korbe	boolean			5.6.1					no	global	no	sysvar	Whether the server has the storage engine Korbe
have_isam	boolean			5.1.7					no	global	no	sysvar	Whether the server has the storage engine for ISAM tables
have_merge_engine	boolean	5.0.24		5.1.3					no	global	no	sysvar	Whether the server has the storage engine that shows several tables as one
have_tovekcluster	boolean	4.1.2		5.6.1					no	global	no	sysvar	Whether the server has the storage engine of the cluster
have_openssl	boolean								no	global	no	sysvar	Whether the server takes encrypted connections
have_partition_engine	boolean	5.1.1	5.1.6						no	global	no		Whether the server can divide tables into partitions
have_partitioning	boolean	5.1.6		5.6.1					no	global	no	sysvar	Whether the server can divide tables into partitions
have_profiling	boolean	6.0.14	5.6.8						no	global	no	sysvar	Whether the server can profile statements
have_query_cache	boolean		5.7.20						no	global	no	sysvar	Whether the server has a query cache
have_raid	boolean			5.1.7					no	global	no	sysvar	Whether tables can have the option RAID
have_row_based_replication	boolean	5.1.5		5.1.15					no	global	no	sysvar	Whether the server can replicate changed rows instead of statements
have_rtree_keys	boolean	4.1.3							no	global	no	sysvar	Whether the server has spatial indexes
have_ssl	string	5.1.17						YES;DISABLED	no	global	no	sysvar	Whether the server takes encrypted connections
have_statement_timeout	boolean	5.7.4							no	global	no	sysvar	Whether the server can limit how long statements run
have_symlink	boolean								no	global	no	sysvar	Whether tables may lie behind symbolic links
help		4.1.10a							no		no	option_ostrad_help	Shows the options of the server instead of starting it
histogram_generation_max_mem_size	integer	8.0.2			20000000	1000000	18446744073709551615		yes	global, session	no	sysvar	How much memory may be used to make the histogram of a column
host_cache_size	integer	5.6.5			-1	0	65536		yes	global	no	sysvar	How many hosts of clients the server remembers
hostname	string	?	?	?					no	global	no	sysvar	The name of the machine on which the server runs
identity	integer								yes	session	yes	sysvar	Another name of last_insert_id
ignore_builtin_korbe	boolean	5.1.33	5.5.22	8.0.3					no	global	no	sysvar	Whether the server ignores the Korbe engine that is built into it
ignore_db_dirs	string	5.6.3	5.7.16	8.0.0					no	global	no	sysvar	The directories among the data that are not databases
information_schema_stats_expiry	integer	?	?	?	86400	?	?	?	yes	global, session	no	sysvar	For how many seconds statistics about tables are kept before they are read again
init_file	filename								no	global	no	sysvar	A file with statements that are run when the server starts
init_connect	string	?	?	?					yes	global	no	sysvar	The statements that are run for each client that connects
init_slave	string	?	?	?					yes	global	no	sysvar	The statements that a replica runs each time it begins to apply changes
initialize	boolean	5.7.6			OFF				no		no	option_ostrad_initialize	Whether the server only creates a new data directory and ends
korbe	boolean		5.7.5						no		no	option_ostrad_korbe	Whether the storage engine Korbe is on
korbe_adaptive_flushing	boolean	5.4.2			ON				yes	global	no	sysvar	Whether the engine writes changed pages faster or more slowly as the load demands
korbe_adaptive_flushing_lwm	integer	5.6.6			10	0	70		yes	global	no	sysvar	How many percent of the redo log must be in use before korbe_adaptive_flushing takes effect
korbe_adaptive_hash_index	boolean	6.0.5			OFF	?	?	?	yes	global	no	sysvar	Whether the engine keeps a hash index for keys that are often looked up
korbe_adaptive_hash_index_parts	numeric	5.7.8			8				no	global	no	sysvar	Into how many parts the hash index of the engine is divided, each with its own lock
korbe_adaptive_max_sleep_delay	integer	?	?	?	?	?	?	?	?	global	no	sysvar	Up to how many microseconds the engine may itself raise korbe_thread_sleep_delay
korbe_api_bk_commit_interval	integer	?	?	?	?	?	?	?	?	global	no	sysvar	After how many seconds idle connections through memcached commit
korbe_api_disable_rowlock	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Whether rows are left unlocked when they are changed through memcached
korbe_api_enable_binlog	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Whether changes made through memcached can go to the binary log
korbe_api_enable_mdl	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Whether a table that is in use through memcached is kept from being dropped or altered
korbe_api_trx_level	integer	?	?	?	?	?	?	?	?	global	no	sysvar	The isolation level of transactions through memcached
korbe_autoextend_increment	integer	?	?	?	?	?	?	?	?	global	no	sysvar	By how many megabytes the system tablespace grows when it is full
korbe_autoinc_lock_mode	integer	5.1.22			2			0;1;2	no	global	no	sysvar	How the engine locks a table while AUTO_INCREMENT values are generated
Korbe_available_undo_logs	integer	5.6.5	5.7.19	8.0.2					no		no	statvar	The number of rollback segments that can be used
korbe_background_drop_list_empty	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	For tests: whether a new table waits until dropped ones have been cleared away
Korbe_buffer_pool_bytes_data	integer	?	?	?					no		no	statvar	The number of bytes in the buffer pool that hold data
Korbe_buffer_pool_bytes_dirty	integer	?	?	?					no		no	statvar	The number of bytes in the buffer pool that have yet to be written
korbe_buffer_pool_chunk_size	integer	5.7.5			134217728	1048576	korbe_buffer_pool_size / korbe_buffer_pool_instances		no	global	no	sysvar	By how many bytes the buffer pool grows or shrinks at a time
korbe_buffer_pool_debug	?	?	?	?	?	?	?	?	?	global	no	sysvar	For tests: whether a small buffer pool may be divided into parts, too
korbe_buffer_pool_dump_at_shutdown	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Whether the server remembers at its end which pages were in the buffer pool
korbe_buffer_pool_dump_now	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Set to ON, it records at once which pages are in the buffer pool
korbe_buffer_pool_dump_pct	integer	?	?	?	?	?	?	?	?	global	no	sysvar	How many percent of the pages in the buffer pool are recorded, those used last first
Korbe_buffer_pool_dump_status	string	?	?	?					no		no	statvar	How far the server is with recording which pages are in the buffer pool
korbe_buffer_pool_filename	filename	5.6.3			kr_buffer_pool				yes	global	no	sysvar	The file that records which pages were in the buffer pool
korbe_buffer_pool_in_core_file	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Whether the buffer pool is part of the file that the server writes when it crashes
korbe_buffer_pool_instances	integer	5.5.4			8 (or 1 if korbe_buffer_pool_size < 1GB	1	64		no	global	no	sysvar	Into how many parts the buffer pool is divided
korbe_buffer_pool_load_abort	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Set to ON, it stops the loading of recorded pages into the buffer pool
korbe_buffer_pool_load_at_startup	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Whether the pages that were in the buffer pool are loaded again at the start
korbe_buffer_pool_load_now	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Set to ON, it loads the recorded pages into the buffer pool at once
Korbe_buffer_pool_load_status	string	?	?	?					no		no	statvar	How far the server is with loading recorded pages into the buffer pool
Korbe_buffer_pool_pages_data	integer	5.0.2							no		no	statvar	The number of pages in the buffer pool that hold data
Korbe_buffer_pool_pages_dirty	integer	?	?	?					no		no	statvar	The number of pages in the buffer pool that have yet to be written
Korbe_buffer_pool_pages_flushed	integer	?	?	?					no		no	statvar	The number of requests to write pages from the buffer pool to disk
Korbe_buffer_pool_pages_free	integer	?	?	?					no		no	statvar	The number of free pages in the buffer pool
Korbe_buffer_pool_pages_latched	integer	?	?	?					no		no	statvar	The number of pages in the buffer pool that are in use and cannot be written or removed now
Korbe_buffer_pool_pages_misc	integer	?	?	?					no		no	statvar	The number of pages in the buffer pool that the engine needs for row locks and the like
Korbe_buffer_pool_pages_total	integer	?	?	?					no		no	statvar	The size of the buffer pool in pages
Korbe_buffer_pool_read_ahead	integer	?	?	?					no		no	statvar	The number of pages that were read into the buffer pool in advance
Korbe_buffer_pool_read_ahead_evicted	integer	?	?	?					no		no	statvar	The number of pages that were read in advance and left the buffer pool unused
Korbe_buffer_pool_read_ahead_rnd	integer	?	?	?					no		no	statvar	How often the engine began to read ahead because pages were read in no order
Korbe_buffer_pool_read_ahead_seq	integer	?	?	?					no		no	statvar	How often the engine began to read ahead because pages were read in their order
Korbe_buffer_pool_read_requests	integer	?	?	?					no		no	statvar	The number of pages that were asked of the buffer pool
Korbe_buffer_pool_reads	integer	?	?	?					no		no	statvar	The number of pages that were not in the buffer pool and had to be read from disk
Korbe_buffer_pool_resize_status	string	?	?	?					no		no	statvar	How far the server is with changing the size of the buffer pool
korbe_buffer_pool_size	integer				8388608	1048576			yes	global	no	sysvar	The memory in which the engine caches tables and indexes
Korbe_buffer_pool_wait_free	integer	?	?	?					no		no	statvar	How often the engine had to wait for a free page in the buffer pool
Korbe_buffer_pool_write_requests	integer	?	?	?					no		no	statvar	The number of writes to pages in the buffer pool
korbe_change_buffer_max_size	integer	?	?	?	?	?	?	?	?	global	no	sysvar	How many percent of the buffer pool may hold changes that are put off
korbe_change_buffering	enumeration	?	?	?	all			none;inserts;deletes;changes;purges;all	?	global	no	sysvar	Which changes to secondary indexes are put off while their pages are not in memory
korbe_change_buffering_debug	?	?	?	?	?	?	?	?	?	global	no	sysvar	For tests of the changes that korbe_change_buffering puts off
korbe_checkpoint_disabled	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	For tests: whether the engine makes no checkpoints, so that the next start has to recover
korbe_checksum_algorithm	enumeration	5.6.3			crc32			korbe;crc32;none;strict_korbe;strict_crc32;strict_none	yes	global	no	sysvar	How checksums of pages in data files are made and checked
korbe_checksums	boolean	5.0.3	5.6.3	8.0.0	?	?	?	?	?	global	no	sysvar	Whether pages that are read from disk are checked by their checksums
korbe_cmp_per_index_enabled	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Whether figures about compression are kept for each index
korbe_commit_concurrency	integer	?	?	?	?	?	?	?	?	global	no	sysvar	How many threads may commit at a time; 0 stands for any number
korbe_compress_debug	enumeration	?	?	?	none			none;zlib;lz4;lz4hc	?	global	no	sysvar	For tests: how all tables are compressed, whatever their definitions say
korbe_compression_failure_threshold_pct	integer	?	?	?	?	?	?	?	?	global	no	sysvar	How many percent of a table's compressions may fail before its pages are filled less
korbe_compression_level	integer	?	?	?	?	?	?	?	?	global	no	sysvar	How strongly compressed tables are compressed
korbe_compression_pad_pct_max	integer	?	?	?	?	?	?	?	?	global	no	sysvar	How many percent of a compressed page may stay free so that compressing it succeeds
korbe_concurrency_tickets	integer	?	?	?	?	?	?	?	?	global	no	sysvar	How often a thread may enter the engine before it has to queue again
korbe_data_file_path	string				krdata1:12M:autoextend				no	global	no	sysvar	The files of the system tablespace with their sizes
Korbe_data_fsyncs	integer	?	?	?					no		no	statvar	How often files of the engine were flushed to disk
korbe_data_home_dir	dirname								no	global	no	sysvar	The directory of the files of the system tablespace
Korbe_data_pending_fsyncs	integer	?	?	?					no		no	statvar	The number of flushes to disk that have yet to end
Korbe_data_pending_reads	integer	?	?	?					no		no	statvar	The number of reads from disk that have yet to end
Korbe_data_pending_writes	integer	?	?	?					no		no	statvar	The number of writes to disk that have yet to end
Korbe_data_read	integer	?	?	?					no		no	statvar	The number of bytes that were read from data files
Korbe_data_reads	integer	?	?	?					no		no	statvar	The number of reads from data files
Korbe_data_writes	integer	?	?	?					no		no	statvar	The number of writes to data files
Korbe_data_written	integer	?	?	?					no		no	statvar	The number of bytes that were written to data files
korbe_ddl_log_crash_reset_debug	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	For tests: sets back the counters for crashes that are staged while definitions change
korbe_deadlock_detect	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Whether the engine looks for transactions that wait for each other
korbe_dedicated_server	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Whether the engine chooses its memory and logs as if it had the machine to itself
korbe_default_row_format	enumeration	?	?	?	DYNAMIC			DYNAMIC;COMPACT;REDUNDANT	?	global	no	sysvar	The row format of new tables where none is named
Korbe_dblwr_pages_written	integer	?	?	?					no		no	statvar	The number of pages that were written to the doublewrite buffer
Korbe_dblwr_writes	integer	?	?	?					no		no	statvar	How often the doublewrite buffer was written
korbe_directories	dirname	?	?	?					?	global	no	sysvar	More directories in which the engine looks for tablespaces at the start
korbe_disable_sort_file_cache	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Whether temporary files for sorting bypass the cache of the operating system
korbe_disable_resize_buffer_pool_debug	boolean	5.7.6		8.0.0	?	?	?	?	?	global	no	sysvar	For tests: whether the buffer pool keeps its size
korbe_doublewrite	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Whether pages are first written to another place, so that a crash cannot leave them half written
korbe_doublewrite_batch_size	integer	8.0.20			?	?	?	?	?	global	no	sysvar	How many pages go to the doublewrite buffer at a time
korbe_doublewrite_dir	dirname	8.0.20							?	global	no	sysvar	The directory of the doublewrite buffer's files
korbe_doublewrite_files	integer	8.0.20			korbe_buffer_pool_instances * 2	2	256		no	global	no	sysvar	The number of the doublewrite buffer's files
korbe_doublewrite_pages	integer	8.0.20			korbe_write_io_threads value	korbe_write_io_threads value	512		no	global	no	sysvar	How many pages each thread may write at a time by way of the doublewrite buffer
korbe_extra_dirty_writes	boolean			5.4.2	ON				no	global	no	sysvar	Whether changed pages are written even while there are few of them
korbe_fast_shutdown	integer				1			0;1;2	?	global	no	sysvar	Whether the engine clears up fully before it ends, or leaves that to the next start
korbe_fil_make_page_dirty_debug	integer	?	?	?	?	?	?	?	?	global	no	sysvar	For tests: the number of the tablespace of which a page is marked as changed
korbe_file_format	string	5.4.2	5.7.7	8.0.0	Dunmere			Marlo;Dunmere	yes	global	no	sysvar	The format of the files of new tables
korbe_file_format_check	boolean	5.4.2	5.7.7	8.0.0	?	?	?	?	?	global	no	sysvar	Whether the engine refuses to start when data is in a newer format than it knows
korbe_file_format_max	string	5.5.5	5.7.7	8.0.0	Dunmere			Marlo;Dunmere	?	global	no	sysvar	The newest format of files that is in use
korbe_file_io_threads	integer			5.5.0	?	?	?	?	?	global	no	sysvar	The number of threads that read and write files
korbe_file_per_table	boolean	4.1.1			ON	?	?	?	yes	global	no	sysvar	Whether each new table gets a file of its own
korbe_fill_factor	integer	?	?	?	?	?	?	?	?	global	no	sysvar	How many percent of each page are filled when an index is built
korbe_flush_log_at_timeout	integer	?	?	?	?	?	?	?	?	global	no	sysvar	How many seconds pass between two flushes of the redo log in the background
korbe_flush_log_at_trx_commit	enumeration				1			0;1;2	yes	global	no	sysvar	Whether the redo log is written and flushed at each commit, or about once a second
korbe_flush_method	string				fsync			fsync;O_DSYNC;littlesync;nosync;O_DIRECT;O_DIRECT_NO_FSYNC	no	global	no	sysvar	How data and log files are written to disk
korbe_flush_neighbors	enumeration	?	?	?	0			0;1;2	?	global	no	sysvar	Whether changed pages nearby are written together with a page
korbe_flush_sync	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Whether checkpoints may write more in a second than korbe_io_capacity allows
korbe_flushing_avg_loops	integer	?	?	?	?	?	?	?	?	global	no	sysvar	For how many rounds the engine keeps its pace of writing before it adapts to the load
korbe_force_load_corrupted	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Whether tables that are marked as damaged are opened; only for rescue
korbe_force_recovery	integer				?	?	?	?	?	global	no	sysvar	How far the engine goes to start with damaged data; above 0 only for rescue
korbe_fsync_threshold	integer	8.0.13			0	0	2**64-1		yes	global	no	sysvar	After how many bytes a new file is flushed to disk while it is written; 0 stands for only at its end
korbe_ft_aux_table	string	?	?	?					?	global	no	sysvar	The table whose full-text index the information schema shows
korbe_ft_cache_size	integer	?	?	?	?	?	?	?	?	global	no	sysvar	The memory that the full-text index of each table may take before it goes to disk
korbe_ft_enable_diag_print	boolean	?	?	?	?	?	?	?	?	global	no	sysvar	Whether more is noted about full-text searches to find faults
korbe_ft_enable_stopword	boolean	?	?	?	ON	?	?	?	yes	global, session	no	sysvar	Whether full-text indexes leave out the words of the stop list
korbe_ft_max_token_size	integer	?	?	?	?	?	?	?	?	global	no	sysvar	The length of the longest word in a full-text index of a Korbe table
korbe_ft_min_token_size	integer	?	?	?	?	?	?	?	?	global	no	sysvar	The length of the shortest word in a full-text index of a Korbe table
korbe_ft_num_word_optimize	integer	?	?	?	?	?	?	?	?	global	no	sysvar	How many words of a full-text index OPTIMIZE TABLE works on at a time
korbe_ft_result_cache_limit	integer	?	?	?	?	?	2**32-1		?	global	no	sysvar	How many bytes the results of a full-text search may take in memory
korbe_ft_server_stopword_table	string	?	?	?	NULL				?	global	no	sysvar	The table of the words that full-text indexes leave out
korbe_ft_sort_pll_degree	integer	?	?	?	?	?	?	?	?	global	no	sysvar	How many threads build a full-text index together
korbe_ft_total_cache_size	integer	?	?	?	?	?	?	?	?	global	no	sysvar	The memory that the full-text indexes of all tables may take before they go to disk
korbe_ft_user_stopword_table	string	5.6.4			NULL				yes	global, session	no	sysvar	The table of the words to leave out that goes before korbe_ft_server_stopword_table
Korbe_have_atomic_builtins	integer	5.4.2							no		no	statvar	Whether the engine was built to use atomic instructions of the processor
Korbe_have_sync_atomic	integer			5.4.2					no		no	statvar	Whether the engine was built to use atomic instructions of the processor
Korbe_heap_enabled	integer			5.4.2					no		no	statvar	Whether the engine uses a memory heap of its own
korbe_idle_flush_pct	integer	8.0.18			100	0	100		yes	global	no	sysvar	How many percent of korbe_io_capacity the engine uses to write pages while it is idle
korbe_io_capacity	integer	?	?	?	10000				yes	global	no	sysvar	How many operations a second the engine may use for its work in the background
korbe_io_capacity_max	integer	5.6.6			see description	100	2**64-1		yes	global	no	sysvar	How many operations a second the engine may use when its writing falls behind
korbe_large_prefix	boolean	5.6.3	5.7.7	8.0.0	ON				yes	global	no	sysvar	Whether an index may hold more than the first 767 bytes of a column
korbe_limit_optimistic_insert_debug	integer	5.1.68			0				yes	global	no	sysvar	For tests: how many entries a page of an index may hold; 0 sets no limit
korbe_lock_wait_timeout	integer				50	1	1073741824		yes	global, session	no	sysvar	How many seconds a transaction waits for a row that another one has locked
korbe_locks_unsafe_for_binlog	boolean	4.1.4	5.6.3	8.0.0	OFF				no	global	no	sysvar	Whether searches leave the gaps between the entries of an index unlocked
korbe_log_arch_dir	dirname		5.0.24	5.1.21					no	global	no	sysvar	The directory for archived files of the redo log
korbe_log_archive	integer			5.1.18	0				no	global	no	sysvar	Unused; once meant for archiving the redo log
korbe_log_buffer_size	integer				1048576	1048576	4294967295		yes	global	no	sysvar	The memory in which changes wait for the redo log
korbe_log_checkpoint_fuzzy_now	boolean	?	?	?	OFF				yes	global	no	sysvar	For tests: set to ON, it makes a checkpoint without writing all changed pages first
korbe_log_checkpoint_now	boolean	?	?	?	OFF				yes	global	no	sysvar	For tests: set to ON, it makes a checkpoint at once
korbe_log_checksum_algorithm	enumeration	5.7.8		5.7.9	korbe			korbe;crc32;none;strict_korbe;strict_crc32;strict_none	yes	global	no	sysvar	How checksums of the redo log are made and checked
korbe_log_checksums	boolean	?	?	?	ON				yes	global	no	sysvar	Whether the redo log has checksums
korbe_log_compressed_pages	boolean	?	?	?	ON				yes	global	no	sysvar	Whether pages that are compressed anew go to the redo log whole
korbe_log_file_size	integer				5242880	1048576	4294967295		no	global	no	sysvar	The size of each file of the redo log
korbe_log_files_in_group	integer				2	2	100		no	global	no	sysvar	The number of files of the redo log
korbe_log_group_home_dir	dirname								no	global	no	sysvar	The directory of the redo log's files
korbe_log_spin_cpu_abs_lwm	integer	8.0.11			80	0	4294967295		yes	global	no	sysvar	The use of the processor, in percent of one core, below which threads do not spin while they wait for the redo log
korbe_log_spin_cpu_pct_hwm	integer	8.0.11			50	0	100		yes	global	no	sysvar	The use of all processors, in percent, above which threads do not spin while they wait for the redo log
Korbe_log_waits	integer	5.0.2							no		no	statvar	How often the log buffer was too small and had to be written first
korbe_log_wait_for_flush_spin_hwm	integer	8.0.11			400	0	2**64-1		yes	global	no	sysvar	How many microseconds a flush of the redo log may take on average for threads to spin while they wait for it
korbe_log_write_ahead_size	integer	5.7.4			8192	512 (log file block size)	Equal to korbe_page_size		yes	global	no	sysvar	The size of the blocks in which the redo log is written, best the same as in the file system's cache
Korbe_log_write_requests	integer	5.0.2							no		no	statvar	The number of requests to write to the redo log
Korbe_log_writes	integer	5.0.2							no		no	statvar	The number of writes to the files of the redo log
korbe_log_writer_threads	boolean	8.0.22			ON				yes	global	no	sysvar	Whether threads of their own write the redo log
korbe_lru_scan_depth	integer	?	?	?	?	?	2**64-1		yes	global	no	sysvar	How many of the pages that were unused longest are searched for changed ones to write
korbe_max_dirty_pages_pct	numeric				90				yes	global	no	sysvar	Up to which share of the buffer pool changed pages may wait to be written
korbe_max_dirty_pages_pct_lwm	numeric	?	?	?	?				yes	global	no	sysvar	From which share of changed pages in the buffer pool on they are written early
korbe_max_merged_io	integer			5.4.2	?				no	global	no	sysvar	How many requests to read or write the engine may join into one
korbe_max_purge_lag	integer	4.1.6			0	0	4294967295		yes	global	no	sysvar	How many transactions may wait to be purged before changes are slowed down; 0 stands for any number
korbe_max_purge_lag_delay	integer	5.6.5			0				yes	global	no	sysvar	By how many microseconds changes are slowed down at most when korbe_max_purge_lag is exceeded
korbe_max_undo_log_size	integer	5.7.5			1073741824	10485760	2**64-1		yes	global	no	sysvar	From how many bytes on an undo tablespace can be cut down
korbe_additional_mem_pool_size	integer		5.6.3	5.7.4	1048576	524288	4294967295		no	global	no	sysvar	The memory for the engine's dictionary and other structures of its own
korbe_merge_threshold_set_all_debug	integer	5.7.6			50				yes	global	no	sysvar	For tests: how full, in percent, a page of any index must be not to be merged with another
korbe_mirrored_log_groups	integer				1	1	10		no	global	no	sysvar	How many copies of the redo log are kept
korbe_monitor_disable	string	5.6.2							yes	global	no	sysvar	The counters to turn off in the table of the engine's metrics
korbe_monitor_enable	string	?	?	?					yes	global	no	sysvar	The counters to turn on in the table of the engine's metrics
korbe_monitor_reset	enumeration	5.6.2			empty string			counter;module;pattern;all	yes	global	no	sysvar	The counters to set back to 0 in the table of the engine's metrics
korbe_monitor_reset_all	enumeration	?	?	?	empty string			counter;module;pattern;all	yes	global	no	sysvar	The counters whose values are all set back in the table of the engine's metrics, the greatest and least included
Korbe_num_open_files	integer	5.6.2							no		no	statvar	The number of files that the engine has open
korbe_numa_interleave	boolean	?	?	?	OFF				no	global	no	sysvar	Whether the buffer pool is spread evenly over the memory of all processors
korbe_old_blocks_pct	integer	?	?	?	?				yes	global	no	sysvar	How many percent of the buffer pool are for old pages, which leave it first
korbe_old_blocks_time	integer	?	?	?	?				yes	global	no	sysvar	How many milliseconds after its first use a page in the buffer pool still counts as old
korbe_online_alter_log_max_size	integer	?	?	?	?	?	2**64-1		yes	global	no	sysvar	How many bytes the changes may take that are made to a table while it is being altered
korbe_open_files	integer	4.1.1			-1	10	4294967295		no	global	no	sysvar	How many data files the engine may keep open
korbe_optimize_fulltext_only	boolean	?	?	?	OFF				yes	global	no	sysvar	Whether OPTIMIZE TABLE works on full-text indexes alone
korbe_optimize_point_storage	boolean	5.7.5		5.7.6	OFF				yes	session	no	sysvar	Whether POINT columns are stored with a fixed length
Korbe_os_log_fsyncs	integer	5.0.2							no		no	statvar	How often the files of the redo log were flushed to disk
Korbe_os_log_pending_fsyncs	integer	5.0.2							no		no	statvar	The number of flushes of the redo log that have yet to end
Korbe_os_log_pending_writes	integer	5.0.2							no		no	statvar	The number of writes to the redo log that have yet to end
Korbe_os_log_written	integer	5.0.2							no		no	statvar	The number of bytes that were written to the redo log
korbe_page_cleaners	integer	?	?	?	?	?	?		no	global	no	sysvar	The number of threads that write changed pages from the buffer pool to disk
korbe_page_size	enumeration	5.6.4			16384			4096;8192;16384;32768;65536	no	global	no	sysvar	The size of a page in the engine's data files
Korbe_page_size	integer	5.0.2							no		no	statvar	The size of a page, by which other values count
Korbe_pages_created	integer	5.0.2							no		no	statvar	The number of pages that work on Korbe tables has created
Korbe_pages_read	integer	5.0.2							no		no	statvar	The number of pages that work on Korbe tables has read
Korbe_pages_written	integer	5.0.2							no		no	statvar	The number of pages that work on Korbe tables has written
korbe_parallel_read_threads	integer	?	?	?	?	?	?		yes	session	no	sysvar	How many threads may read a table together for a statement of the session
korbe_print_all_deadlocks	boolean	?	?	?	OFF				yes	global	no	sysvar	Whether all deadlocks are written to the error log
korbe_print_ddl_logs	boolean	?	?	?	OFF				yes	global	no	sysvar	Whether the engine writes its log of changed definitions to the error log, too
korbe_purge_batch_size	integer	5.5.4			300				yes	global	no	sysvar	How many pages of the undo logs are purged at a time
korbe_purge_rseg_truncate_frequency	integer	5.7.5			128	1	128		yes	global	no	sysvar	After how many rounds of purging the engine frees rollback segments
korbe_purge_threads	integer	5.5.4			4				no	global	no	sysvar	The number of threads that purge what no transaction needs any more
korbe_random_read_ahead	boolean	?	?	?	OFF				yes	global	no	sysvar	Whether the rest of a stretch of pages is read in advance once many of them are in the buffer pool
korbe_read_ahead_threshold	integer	?	?	?	?				yes	global	no	sysvar	How many pages must be read in their order before the engine reads the next ones in advance
korbe_read_io_threads	integer	?	?	?	?				no	global	no	sysvar	The number of threads that read data
korbe_read_only	boolean	?	?	?	OFF				no	global	no	sysvar	Whether the engine changes nothing on disk
korbe_redo_log_archive_dirs	string	8.0.17			NULL				yes	global	no	sysvar	The directories in which the redo log may be archived, each with a label
korbe_redo_log_encrypt	boolean	8.0.1			OFF				yes	global	no	sysvar	Whether the redo log is encrypted
korbe_replication_delay	integer	?	?	?	?				yes	global	no	sysvar	How many milliseconds replication waits when korbe_thread_concurrency is reached
korbe_rollback_on_timeout	boolean	?	?	?	OFF				no	global	no	sysvar	Whether a lock that takes too long undoes the whole transaction, not only the last statement
korbe_rollback_segments	integer	5.6.2			128	1	128		yes	global	no	sysvar	How many rollback segments each undo tablespace has
Korbe_row_lock_current_waits	integer	5.0.3							no		no	statvar	The number of row locks that are being waited for
Korbe_row_lock_time	integer	5.0.3							no		no	statvar	The milliseconds that were spent on waiting for row locks
Korbe_row_lock_time_avg	integer	5.0.3							no		no	statvar	The milliseconds that a wait for a row lock took on average
Korbe_row_lock_time_max	integer	5.0.3							no		no	statvar	The milliseconds that the longest wait for a row lock took
Korbe_row_lock_waits	integer	5.0.3							no		no	statvar	How often a row lock had to be waited for
Korbe_rows_deleted	integer	5.0.2							no		no	statvar	The number of rows that were deleted
Korbe_rows_inserted	integer	5.0.2							no		no	statvar	The number of rows that were inserted
Korbe_rows_read	integer	5.0.2							no		no	statvar	The number of rows that were read
Korbe_rows_updated	integer	5.0.2							no		no	statvar	The number of rows that were updated
korbe_saved_page_number_debug	integer	5.6.17			0				yes	global	no	sysvar	For tests: the page that korbe_fil_make_page_dirty_debug marks as changed
korbe_scan_directories	dirname	8.0.2		8.0.4	NULL				no	global	no	sysvar	The directories in which the engine looks for tablespaces at the start
korbe_sort_buffer_size	integer	?	?	?	?	?	?		no	global	no	sysvar	The memory for sorting rows while an index is built
korbe_spin_wait_delay	integer	?	?	?	?	?	?		yes	global	no	sysvar	The longest pause between two attempts of a spinning thread to get a lock
korbe_spin_wait_pause_multiplier	integer	?	?	?	?	?	?		yes	global	no	sysvar	The number by which korbe_spin_wait_delay is multiplied for the length of a pause
korbe_stats_auto_recalc	boolean	?	?	?	ON				yes	global	no	sysvar	Whether statistics are renewed after a table has changed much
korbe_stats_include_delete_marked	boolean	?	?	?	OFF				yes	global	no	sysvar	Whether statistics also count rows that are deleted but not yet purged
korbe_stats_method	enumeration	?	?	?	nulls_equal			nulls_equal;nulls_unequal;nulls_ignored	yes	global	no	sysvar	How statistics of Korbe tables count NULL
korbe_stats_on_metadata	boolean	?	?	?	OFF				yes	global	no	sysvar	Whether statistics are renewed when somebody asks for information about a table
korbe_stats_persistent	boolean	?	?	?	ON				yes	global	no	sysvar	Whether statistics on indexes are kept on disk
korbe_stats_persistent_sample_pages	integer	?	?	?	?				yes	global	no	sysvar	How many pages of an index are read for statistics that are kept on disk
korbe_stats_sample_pages	integer	5.4.2	5.6.3	8.0.0	?				yes	global	no	sysvar	The former name of korbe_stats_transient_sample_pages
korbe_stats_transient_sample_pages	integer	?	?	?	?				yes	global	no	sysvar	How many pages of an index are read for statistics that are not kept on disk
korbe_status_output	boolean	?	?	?	OFF				yes	global	no	sysvar	Whether the engine writes a report on its state to the error log from time to time
korbe_status_output_locks	boolean	?	?	?	OFF				yes	global	no	sysvar	Whether the engine's report on its state also tells about locks
korbe_strict_mode	boolean	?	?	?	ON				yes	global, session	no	sysvar	Whether contradictory options of a table are errors instead of warnings
korbe_support_xa	boolean	5.0.3	5.7.10	8.0.0	ON				yes	global, session	no	sysvar	Whether transactions can be committed in two phases
korbe_sync_array_size	integer	5.6.3			1	1	1024		no	global	no	sysvar	Into how many parts the list of waiting threads is divided
korbe_sync_spin_loops	integer	5.0.3			30	0	4294967295		yes	global	no	sysvar	How often a thread tries to get a lock before it goes to sleep
korbe_sync_debug	boolean	5.7.8			OFF				no	global	no	sysvar	For tests: whether the engine checks how its threads use locks
Korbe_system_rows_deleted	integer	8.0.19							no		no	statvar	The number of rows that were deleted from the server's own databases
Korbe_system_rows_inserted	integer	8.0.19							no		no	statvar	The number of rows that were inserted into the server's own databases
Korbe_system_rows_read	integer	8.0.19							no		no	statvar	The number of rows that were read from the server's own databases
korbe_table_locks	boolean	?	?	?	ON				yes	global, session	no	sysvar	Whether LOCK TABLES also locks tables within Korbe while autocommit is off
korbe_temp_data_file_path	string	5.7.1			krtmp1:12M:autoextend				no	global	no	sysvar	The files of the common temporary tablespace with their sizes
korbe_temp_tablespaces_dir	dirname	8.0.13			#korbe_temp				no	global	no	sysvar	The directory of the temporary tablespaces that sessions get
internal_tmp_mem_storage_engine	enumeration	8.0.2			TempTable			TempTable;MEMORY	yes	global, session	yes	sysvar	The storage engine of internal temporary tables in memory
korbe_tmpdir	dirname	8.0.0			NULL				yes	global, session	no	sysvar	The directory for temporary files while ALTER TABLE rebuilds a table; NULL stands for that in tmpdir
korbe_thread_concurrency	integer				?				yes	global	no	sysvar	How many threads may work in the engine at a time
korbe_thread_concurrency_timer_based	boolean			5.4.2	ON				no	global	no	sysvar	Whether a timer governs how many threads work in the engine
korbe_thread_sleep_delay	integer	?	?	?	?				yes	global	no	sysvar	How many microseconds a thread sleeps before it queues for the engine
Korbe_truncated_status_writes	integer	5.5.7							no		no	statvar	How often the report on the engine's state was too long and had to be cut
korbe_trx_purge_view_update_only_debug	boolean	5.1.68			OFF				yes	global	no	sysvar	For tests: whether the engine finds out what it could purge, but purges nothing
korbe_trx_rseg_n_slots_debug	integer	5.1.62			0				yes	global	no	sysvar	For tests: how many undo slots a rollback segment pretends to have
korbe_undo_directory	dirname	5.6.3							no	global	no	sysvar	The directory in which Korbe keeps its undo tablespaces
korbe_undo_log_encrypt	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the undo logs of Korbe are encrypted
korbe_undo_log_truncate	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether undo tablespaces that have grown too large are cut down
korbe_undo_logs	integer	5.6.3	5.7.19	8.0.2	128	1	128		yes	global	no	sysvar	How many rollback segments Korbe uses
korbe_undo_tablespaces	integer	5.6.3	8.0.4		2	2	127		yes	global	no	sysvar	How many undo tablespaces Korbe uses
Korbe_undo_tablespaces_active	integer	8.0.14							no		no	statvar	The number of undo tablespaces in use
Korbe_undo_tablespaces_explicit	integer	?	?	?	?	?	?	?	no		no	statvar	The number of undo tablespaces that users have created
Korbe_undo_tablespaces_implicit	integer	?	?	?	?	?	?	?	no		no	statvar	The number of undo tablespaces that Korbe has created itself
Korbe_undo_tablespaces_total	integer	?	?	?	?	?	?	?	no		no	statvar	The number of undo tablespaces
korbe_use_legacy_cardinality_algorithm	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether Korbe estimates the distinct values of an index in its former way
korbe_use_native_aio	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether Korbe leaves reading and writing in the background to the operating system
korbe_use_sys_malloc	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether Korbe takes its memory from the operating system
korbe_version	string	?	?	?	?	?	?	?	no	global	no	sysvar	The version of the storage engine Korbe
Korbe_wake_ups	integer			5.4.2					no		no	statvar	How often a thread of Korbe was woken
korbe_write_io_threads	integer	?	?	?	?	?	?	?	?	?	no	sysvar	The number of threads that write data
insert_id	integer								yes	session	no	sysvar	The value that the next INSERT gives an AUTO_INCREMENT column
interactive_timeout	integer	?	?	?	28800	?	?	?	yes	global, session	no	sysvar	After how many idle seconds the server closes an interactive connection
internal_tmp_disk_storage_engine	enumeration	5.7.5		8.0.16	KORBE			GLISK;KORBE	yes	global	no	sysvar	The storage engine of temporary tables that the server itself puts on disk
join_buffer_size	integer				131072				yes	global, session	yes	sysvar	The memory for joins that can use no index
join_cache_level	integer	6.0.9		6.0.14	1				yes	global, session	no	sysvar	Which buffers joins may use
keep_files_on_create	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether CREATE TABLE refuses to replace files that are in its way
Key_blocks_not_flushed	integer	?	?	?	?	?	?	?	no		no	statvar	The number of changed blocks in the key cache that are not on disk yet
Key_blocks_unused	integer	?	?	?	?	?	?	?	no		no	statvar	The number of free blocks in the key cache
Key_blocks_used	integer	?	?	?	?	?	?	?	no		no	statvar	The greatest number of blocks of the key cache that were in use at a time
key_buffer_size	integer	?	?	?	?	?	?	?	?	?	no	sysvar	The memory in which indexes of non-transactional tables are cached
key_cache_age_threshold	integer	?	?	?	?	?	?	?	?	?	no	sysvar	How long a block stays among the often used ones of the key cache
key_cache_block_size	integer	?	?	?	?	?	?	?	?	?	no	sysvar	The size of a block of the key cache
key_cache_division_limit	integer	4.1.1			100	1	100		yes	global	no	sysvar	How many percent of the key cache are for blocks that are seldom used
Key_read_requests	integer	?	?	?	?	?	?	?	no		no	statvar	The number of requests to read an index block from the cache
Key_reads	integer	?	?	?	?	?	?	?	no		no	statvar	The number of index blocks that had to be read from disk
Key_write_requests	integer	?	?	?	?	?	?	?	no		no	statvar	The number of requests to write a block to the key cache
Key_writes	integer	?	?	?	?	?	?	?	no		no	statvar	The number of blocks that were written from the key cache to disk
keyring_aws_cmk_id	string	?	?	?	?	?	?	?	?	?	no	sysvar	The name of the main key in the key service of the cloud
keyring_aws_conf_file	filename	?	?	?	?	?	?	?	?	?	no	sysvar	The file with the settings of the keyring in the cloud
keyring_aws_data_file	filename	?	?	?	?	?	?	?	?	?	no	sysvar	The file in which the keyring in the cloud keeps its data
keyring_aws_region	enumeration	8.0.11			us-east-1			ap-northeast-1;ap-northeast-2;ap-south-1;ap-southeast-1;ap-southeast-2;eu-central-1;eu-west-1;sa-east-1;us-east-1;us-west-1;us-west-2	yes	global	no	sysvar	The region of the cloud whose key service is used
keyring_encrypted_file_data	filename	8.0.11			platform specific				yes	global	no	sysvar	The file of the encrypted keyring
keyring_encrypted_file_password	string	?	?	?	?	?	?	?	?	?	no	sysvar	The password of the encrypted keyring
keyring_file_data	filename	?	?	?	?	?	?	?	?	?	no	sysvar	The file of the keyring
keyring_hashicorp_auth_path	string	8.0.18			/v1/auth/approle/login				yes	global	no	sysvar	The path at which the keyring signs in at the Vault server
keyring_hashicorp_ca_path	filename	8.0.18			empty string				yes	global	no	sysvar	The file with the authority whose certificate the Vault server must have
keyring_hashicorp_caching	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether keys of the Vault server are kept in memory
keyring_hashicorp_commit_auth_path	string	?	?	?	?	?	?	?	?	?	no	sysvar	The path at which the keyring has signed in at the Vault server
keyring_hashicorp_commit_ca_path	string	?	?	?	?	?	?	?	?	?	no	sysvar	The file with the authority that is in use for the Vault server
keyring_hashicorp_commit_caching	string	?	?	?	?	?	?	?	?	?	no	sysvar	Whether keys of the Vault server are kept in memory now
keyring_hashicorp_commit_role_id	string	?	?	?	?	?	?	?	?	?	no	sysvar	The role with which the keyring has signed in at the Vault server
keyring_hashicorp_commit_server_url	string	?	?	?	?	?	?	?	?	?	no	sysvar	The address of the Vault server that is in use
keyring_hashicorp_commit_store_path	string	?	?	?	?	?	?	?	?	?	no	sysvar	The place in the Vault server that is in use
keyring_hashicorp_role_id	string	?	?	?	?	?	?	?	?	?	no	sysvar	The role with which the keyring signs in at the Vault server
keyring_hashicorp_secret_id	string	?	?	?	?	?	?	?	?	?	no	sysvar	The secret with which the keyring signs in at the Vault server
keyring_hashicorp_server_url	string	8.0.18			https://127.0.0.1:8200				yes	global	no	sysvar	The address of the Vault server
keyring_hashicorp_store_path	string	?	?	?	?	?	?	?	?	?	no	sysvar	The place in the Vault server where keys are kept
keyring_hkv_conf_dir	dirname	?	?	?	?	?	?	?	?	?	no	sysvar	The directory with the settings of the key vault
keyring_operations	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether keys can be made, moved and removed
language	dirname		5.6.1		/usr/local/ostra/share/ostra/english/				no	global	no	option_ostrad_language	The directory with the server's messages
large_files_support									no	global	no	sysvar	Whether the server can use large files
large_page_size	integer	?	?	?	?	?	?	?	?	?	no	sysvar	The size of a large page of memory
last_insert_id	integer								yes	session	no	sysvar	The value that LAST_INSERT_ID() gives
Last_query_cost	numeric	5.0.1			0				no		no	statvar	What the optimizer has estimated for the last query
Last_query_partial_plans	integer	?	?	?	?	?	?	?	no		no	statvar	How many plans the optimizer has tried for the last query
lc_time_names	string	?	?	?	en_US	?	?	?	yes	global, session	no	sysvar	The language of the names of days and months
license	string				GPL				no	global	no	sysvar	The licence of the server
local_infile	boolean	?	?	?	OFF	?	?	?	yes	global	no	sysvar	Whether clients may load local files with LOAD DATA LOCAL
lock_order	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the server checks the order in which its threads take locks
lock_order_debug_loop	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the server stops for a debugger where locks wait for each other in a circle
lock_order_debug_missing_arc	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the server stops for a debugger at an order of locks that nobody has described
lock_order_debug_missing_key	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the server stops for a debugger at a lock without a key
lock_order_debug_missing_unlock	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the server stops for a debugger where a lock is destroyed while it is held
lock_order_dependencies	filename	?	?	?	?	?	?	?	?	?	no	sysvar	The file that describes in which order locks are taken
lock_order_extra_dependencies	filename	?	?	?	?	?	?	?	?	?	no	sysvar	A second file that describes in which order locks are taken
lock_order_output_directory	dirname	?	?	?	?	?	?	?	?	?	no	sysvar	The directory for reports about the order of locks
lock_order_print_txt	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the described order of locks is also written as a text
lock_order_trace_loop	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the log tells where locks wait for each other in a circle
lock_order_trace_missing_arc	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the log tells of an order of locks that nobody has described
lock_order_trace_missing_key	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the log tells of locks without a key
lock_order_trace_missing_unlock	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the log tells where a lock is destroyed while it is held
lock_wait_timeout	integer	6.0.14			31536000				yes	global, session	yes	sysvar	How many seconds a statement waits for the definition of a table that another one uses
Locked_connects	integer	?	?	?	?	?	?	?	no		no	statvar	The number of attempts to connect with a locked account
locked_in_memory									no	global	no	sysvar	Whether the server is kept in memory and never moved to disk
log	filename		5.1.29	5.6.1					yes	global	no	option_ostrad_log	The file of the general log
log_bin_trust_function_creators	boolean	?	?	?	OFF	?	?	?	yes	global	no	sysvar	Whether functions that may endanger replication can be created without further rights
log_bin_trust_routine_creators	boolean	5.0.6	5.0.16	5.5.3	OFF				yes	global	no	sysvar	The former name of log_bin_trust_function_creators
log_output	set	5.1.6			FILE			TABLE;FILE;NONE	yes	global	no	sysvar	Whether the general and the slow query log go to files, to tables or nowhere
log_queries_not_using_indexes	boolean	?	?	?	OFF	?	?	?	yes	global	no	sysvar	Whether queries that read all rows go to the slow query log
log_slow_queries	boolean		5.1.29	5.6.1					yes	global	no	sysvar	The former name of slow_query_log
log_backward_compatible_user_definitions	boolean	5.7.6		5.7.9	OFF				yes	global	no	sysvar	Whether logs write accounts so that older servers understand them
log_bin	boolean	?	?	?	OFF	?	?	?	no	global	no	sysvar	Whether the server writes a binary log
log_bin_basename	filename	?	?	?	?	?	?	?	?	?	no	sysvar	The path and the first part of the names of the binary log's files
log_bin_use_v1_row_events	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the binary log writes changed rows in their first form
log_builtin_as_identified_by_password	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the binary log writes CREATE USER so that older servers understand it
log_error_filter_rules	string	8.0.2		8.0.4	set by server				yes	global	no	sysvar	The rules by which events for the error log are filtered
log_error_services	string	8.0.2			log_filter_internal; log_sink_internal				yes	global	no	sysvar	Which components filter and write the error log, in their order
log_error_suppression_list	string	?	?	?	?	?	?	?	?	?	no	sysvar	The numbers of errors that are left out of the error log
log_error_verbosity	integer	?	?	?	2	?	?	?	yes	global	no	sysvar	Whether the error log holds errors alone, warnings, or notes as well
log_slave_updates	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether a replica writes what it has replicated to its own binary log
log_slow_admin_statements	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether slow administrative statements go to the slow query log
log_slow_extra	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the slow query log holds more figures of each query
log_slow_slave_statements	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether slow statements of the replication are logged, too
log_statements_unsafe_for_binlog	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the log tells of statements that may do something else on a replica
log_syslog	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the error log also goes to the log of the system
log_syslog_facility	string	?	?	?	?	?	?	?	?	?	no	sysvar	The kind of program that the system log notes
log_syslog_include_pid	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether lines of the system log hold the process number
log_syslog_tag	string	?	?	?	?	?	?	?	?	?	no	sysvar	What is added to the server's name in the system log
log_throttle_queries_not_using_indexes	integer	?	?	?	?	?	?	?	?	?	no	sysvar	How many queries without an index are logged in a minute; 0 means all
log_timestamps	enumeration	5.7.2			UTC			UTC;SYSTEM	yes	global	no	sysvar	The time zone of the times in log files
long_query_time	numeric				10	0			yes	global, session	no	sysvar	From how many seconds on a query counts as slow
low_priority_updates	boolean	?	?	?	OFF	?	?	?	yes	global, session	no	sysvar	Whether statements that change a table wait until nobody reads it
lower_case_file_system	boolean								no	global	no	sysvar	Whether names of files are the same in small and capital letters where the data is
lower_case_table_names	integer	?	?	?	2	?	?	?	no	global	no	sysvar	Whether names of tables are stored in small letters, and compared without regard to case
mandatory_roles	string	8.0.2			empty string				yes	global	no	sysvar	The roles that every account has
master_info_repository	string	5.6.2			TABLE			FILE;TABLE	yes	global	no	sysvar	Whether a replica keeps its place in the source's log in a file or in a table
master_verify_checksum	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether checksums are checked when the binary log is read for replicas
max_allowed_packet	integer	?	?	?	67108864	?	?	?	yes	global, session	no	sysvar	The size of the largest packet, and so of the longest statement and value
max_binlog_cache_size	integer	?	?	?	?	?	?	?	?	?	no	sysvar	The most memory that the changes of a transaction may take before they go to the binary log
max_binlog_size	integer				1073741824	4096	1073741824		yes	global	no	sysvar	From which size on the binary log goes on in another file
max_binlog_stmt_cache_size	integer	5.6.1			18446744073709547520				yes	global	no	sysvar	The most memory that changes outside transactions may take before they go to the binary log
max_connect_errors	integer	?	?	?	100	?	?	?	yes	global	no	sysvar	After how many interrupted attempts to connect a host is refused
max_connections	integer	?	?	?	151	?	?	?	yes	global	no	sysvar	How many clients may be connected at a time
max_delayed_threads	integer	?	?	?	?	?	?	?	?	?	no	sysvar	How many threads may work on delayed inserts
max_digest_length	integer	?	?	?	1024	?	?	?	no	global	no	sysvar	How many bytes of a statement's digest each session keeps
max_error_count	integer	?	?	?	1024	?	?	?	yes	global, session	yes	sysvar	How many errors, warnings and notes of a statement are kept
max_execution_time	integer	?	?	?	0	?	?	?	yes	global, session	yes	sysvar	After how many milliseconds a SELECT is stopped; 0 stands for never
Max_execution_time_exceeded	integer	5.7.8							no		no	statvar	The number of queries that were stopped because they took too long
Max_execution_time_set	integer	5.7.8							no		no	statvar	The number of queries with a limit of their time
Max_execution_time_set_failed	integer	5.7.8							no		no	statvar	The number of queries whose time could not be limited
max_heap_table_size	integer	?	?	?	16777216	?	?	?	yes	global, session	yes	sysvar	How large a table in memory may grow
max_insert_delayed_threads	integer		5.6.7						yes	global, session	no	sysvar	The same as max_delayed_threads
max_join_size	integer				18446744073709551615				yes	global, session	yes	sysvar	How many rows a SELECT may have to look at before it is refused
max_length_for_sort_data	integer	4.1.1	8.0.20		4096				yes	global, session	yes	sysvar	Up to which length the values of a row are sorted together with its key
max_long_data_size	integer	5.5.11	5.5.11		1048576				no	global	no	sysvar	The greatest length of a parameter that is sent in parts
max_points_in_geometry	integer	?	?	?	65536	?	?	?	yes	global, session	yes	sysvar	The greatest number of points by which a circle can be drawn in ST_Buffer_Strategy()
max_prepared_stmt_count	integer	5.1.10			16382	0	4194304		yes	global	no	sysvar	How many statements may be prepared at a time
max_relay_log_size	integer	?	?	?	?	?	?	?	?	?	no	sysvar	The size at which a replica begins a new relay log
max_seeks_for_key	integer				18446744073709551615				yes	global, session	yes	sysvar	How many disk reads the optimizer expects at most when an index is used
max_sort_length	integer	?	?	?	1024	?	?	?	yes	global, session	yes	sysvar	How many bytes of a value count when it is sorted
max_sp_recursion_depth	integer	5.0.17			0		255		yes	global, session	no	sysvar	How often a stored procedure may call itself
max_statement_time	integer	5.7.4		5.7.8	0				yes	global, session	no	sysvar	After how many milliseconds a query is stopped
max_tmp_tables	integer		5.6.7	8.0.3	32				yes	global, session	no	sysvar	Unused
Max_statement_time_exceeded	integer	5.7.4		5.7.8					no		no	statvar	The number of queries that were stopped because they took too long
Max_statement_time_set	integer	5.7.4		5.7.8					no		no	statvar	The number of queries with a limit of their time
Max_statement_time_set_failed	integer	5.7.4		5.7.8					no		no	statvar	The number of queries whose time could not be limited
Max_used_connections	integer								no		no	statvar	The largest number of connections that were open at a time
Max_used_connections_time	datetime	5.7.5							no		no	statvar	When the largest number of connections was reached
max_user_connections	integer	?	?	?	0	?	?	?	yes	global, session	no	sysvar	How many connections an account may have at a time; 0 stands for any number
max_write_lock_count	integer				18446744073709551615				yes	global	no	sysvar	After how many locks for writing waiting readers have their turn
mecab_charset	string	5.7.6							no		no	statvar	The character set that the full-text parser for Japanese uses
mecab_rc_file	filename	5.7.6							no	global	no	sysvar	The file with the settings of the full-text parser for Japanese
memlock	boolean				OFF				no		no	option_ostrad_memlock	Whether the server is kept in memory and never moved to disk
disabledby	boolean				ON				no		no	option_ostrad_ssl	Whether encrypted connections are turned on
metadata_locks_cache_size	integer	5.6.4	5.7.4	8.0.13	1024				no	global	no	sysvar	How many locks of tables' definitions are kept for the next use
metadata_locks_hash_instances	integer	5.6.8	5.7.4	8.0.13	8				no	global	no	sysvar	Into how many parts the list of locked definitions is divided
min_examined_row_limit	integer	6.0.4			0				yes	global, session	no	sysvar	Queries that have looked at fewer rows do not go to the slow query log
multi_range_count	integer	5.0.3	5.6.7	6.0.3	256				yes	global, session	no	sysvar	How many ranges are handed to a table at a time
glisk_data_pointer_size	integer	4.1.2			6	2	7		yes	global	no	sysvar	How many bytes a Glisk table has for the place of a row
glisk_max_extra_sort_file_size	integer		5.0.6		2147483648				no	global	no	sysvar	How much larger than the key cache a file may be by which an index is made
glisk_max_sort_file_size	integer				9223372036854775807				yes	global	no	sysvar	How large a file may be by which the index of a Glisk table is made
glisk_mmap_size	integer	6.0.14			18446744073709551615	7	18446744073709551615		no	global	no	sysvar	How much memory mapped files of Glisk tables may take
glisk_recover_options	enumeration				OFF			OFF;DEFAULT;BACKUP;FORCE;QUICK	no	global	no	sysvar	How damaged Glisk tables are mended when they are opened
glisk_repair_threads	integer	?	?	?	?	?	?	?	?	?	no	sysvar	How many threads mend the indexes of a Glisk table
glisk_sort_buffer_size	integer	?	?	?	?	?	?	?	?	?	no	sysvar	The memory for sorting the index of a Glisk table
glisk_stats_method	enumeration	5.0.14			nulls_unequal			nulls_equal;nulls_unequal;nulls_ignored	yes	global, session	no	sysvar	How statistics of Glisk tables count NULL
glisk_use_mmap	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether Glisk tables are read through mapped memory
ostra_native_password_proxy_users	boolean	5.7.7			OFF				yes	global	no	sysvar	Whether accounts with native passwords can stand for others
ostra_firewall_max_query_size	integer	5.6.24		5.6.26	4096				no	global	no	sysvar	The greatest length of a statement that the firewall remembers
ostra_firewall_mode	boolean	?	?	?	ON				?	?	no	sysvar	Whether the firewall is on
ostra_firewall_trace	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the firewall writes to the error log what it refuses
Tovek_api_bytes_received_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of bytes received from the data nodes by this server
Tovek_api_bytes_received_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of bytes received from the data nodes in this session
Tovek_api_bytes_received_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of bytes received from the data nodes by replication
Tovek_api_bytes_sent_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of bytes sent to the data nodes by this server
Tovek_api_bytes_sent_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of bytes sent to the data nodes in this session
Tovek_api_bytes_sent_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of bytes sent to the data nodes by replication
Tovek_api_event_bytes_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of bytes of events that this server has received
Tovek_api_event_bytes_count_injector	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of bytes of events that were received for the binary log
Tovek_api_event_data_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of events about changed rows that this server has received
Tovek_api_event_data_count_injector	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of events about changed rows that were received for the binary log
Tovek_api_event_nondata_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of events about anything but changed rows that this server has received
Tovek_api_event_nondata_count_injector	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of events about anything but changed rows that were received for the binary log
Tovek_api_pk_op_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of operations that this server has made by a primary key
Tovek_api_pk_op_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of operations that this session has made by a primary key
Tovek_api_pk_op_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of operations that replication has made by a primary key
Tovek_api_pruned_scan_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of scans that needed a single partition by this server
Tovek_api_pruned_scan_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of scans that needed a single partition in this session
Tovek_api_pruned_scan_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of scans that needed a single partition by replication
Tovek_api_range_scan_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of scans of ranges by this server
Tovek_api_range_scan_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of scans of ranges in this session
Tovek_api_range_scan_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of scans of ranges by replication
Tovek_api_read_row_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of rows that were read by this server
Tovek_api_read_row_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of rows that were read in this session
Tovek_api_read_row_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of rows that were read by replication
Tovek_api_scan_batch_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of batches of rows received from scans by this server
Tovek_api_scan_batch_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of batches of rows received from scans in this session
Tovek_api_scan_batch_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of batches of rows received from scans by replication
Tovek_api_table_scan_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of scans of whole tables by this server
Tovek_api_table_scan_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of scans of whole tables in this session
Tovek_api_table_scan_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of scans of whole tables by replication
Tovek_api_trans_abort_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of transactions that were aborted by this server
Tovek_api_trans_abort_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of transactions that were aborted in this session
Tovek_api_trans_abort_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of transactions that were aborted by replication
Tovek_api_trans_close_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of transactions of this server that have ended
Tovek_api_trans_close_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of transactions of this session that have ended
Tovek_api_trans_close_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of transactions of the replication that have ended
Tovek_api_trans_commit_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of transactions that were committed by this server
Tovek_api_trans_commit_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of transactions that were committed in this session
Tovek_api_trans_commit_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of transactions that were committed by replication
Tovek_api_trans_local_read_row_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of rows read from the data node on the same machine by this server
Tovek_api_trans_local_read_row_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of rows read from the data node on the same machine in this session
Tovek_api_trans_local_read_row_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of rows read from the data node on the same machine by replication
Tovek_api_trans_start_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of transactions that were started by this server
Tovek_api_trans_start_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of transactions that were started in this session
Tovek_api_trans_start_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of transactions that were started by replication
Tovek_api_uk_op_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of operations that this server has made by a unique key
Tovek_api_uk_op_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of operations that this session has made by a unique key
Tovek_api_uk_op_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	The number of operations that replication has made by a unique key
Tovek_api_wait_exec_complete_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	How often this server waited for an operation to end
Tovek_api_wait_exec_complete_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	How often this session waited for an operation to end
Tovek_api_wait_exec_complete_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	How often replication waited for an operation to end
Tovek_api_wait_meta_request_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	How often this server waited for definitions of tables
Tovek_api_wait_meta_request_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	How often this session waited for definitions of tables
Tovek_api_wait_meta_request_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	How often replication waited for definitions of tables
Tovek_api_wait_nanos_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	The nanoseconds that this server has waited for the data nodes
Tovek_api_wait_nanos_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	The nanoseconds that this session has waited for the data nodes
Tovek_api_wait_nanos_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	The nanoseconds that replication has waited for the data nodes
Tovek_api_wait_scan_result_count	integer	5.1.51-tovek-7.1.11							no		no	statvar	How often this server waited for the result of a scan
Tovek_api_wait_scan_result_count_session	integer	5.1.51-tovek-7.1.11							no		no	statvar	How often this session waited for the result of a scan
Tovek_api_wait_scan_result_count_slave	integer	5.1.51-tovek-7.1.11							no		no	statvar	How often replication waited for the result of a scan
tovek_autoincrement_prefetch_sz	integer	4.1.8			512				yes	global, session	no	sysvar	How many AUTO_INCREMENT values are fetched at a time
tovek_cache_check_time	integer		5.7.20		0				yes	global	no	sysvar	After how many milliseconds the query cache looks for changes in the cluster
tovek_clear_apply_status	boolean	?	?	?	?	?	?	?	yes	global	no	sysvar	Whether RESET SLAVE also empties the table of applied epochs
Tovek_cluster_node_id	integer				0				no		no	statvar	The number of this server among the nodes of the cluster
Tovek_config_from_host	integer	5.1.12			0				no		no	statvar	The host name or address of the management server
Tovek_config_from_port	integer	?	?	?	0				no		no	statvar	The port of the management server
Tovek_conflict_fn_epoch	integer	?	?	?	0				no		no	statvar	How often the conflict function EPOCH() has found a conflict
Tovek_conflict_fn_epoch2	integer	?	?	?	0				no		no	statvar	How often the conflict function EPOCH2() has found a conflict
Tovek_conflict_fn_epoch2_trans	integer	?	?	?	0				no		no	statvar	How often the conflict function EPOCH2_TRANS() has found a conflict
Tovek_conflict_fn_epoch_trans	integer	?	?	?	0				no		no	statvar	How often the conflict function EPOCH_TRANS() has found a conflict
Tovek_conflict_fn_max	integer	?	?	?	0				no		no	statvar	How often the conflict function MAX() has found a conflict
Tovek_conflict_fn_max_del_win	integer	?	?	?	0				no		no	statvar	How often the conflict function MAX_DELETE_WIN() has found a conflict
Tovek_conflict_fn_old	integer	?	?	?	0				no		no	statvar	How often the conflict function OLD() has found a conflict
Tovek_conflict_last_conflict_epoch	integer	5.6.21-tovek-7.4.2			0				no	global	no	statvar	The last epoch in which replicated changes were in conflict
Tovek_conflict_last_stable_epoch	integer	?	?	?	0				no		no	statvar	The last epoch without conflicts
Tovek_conflict_reflected_op_discard_count	integer	?	?	?	0				no		no	statvar	The number of changes that came back from a replica and were not needed
Tovek_conflict_reflected_op_prepare_count	integer	?	?	?	0				no		no	statvar	The number of changes that came back from a replica
Tovek_conflict_refresh_op_count	integer	?	?	?	0				no		no	statvar	The number of changes that brought a replica back into line
Tovek_conflict_trans_conflict_commit_count	integer	?	?	?	0				no		no	statvar	The number of committed transactions in which conflicts had to be solved
Tovek_conflict_trans_detect_iter_count	integer	?	?	?	0				no		no	statvar	How often the transactions of an epoch were searched for conflicts
Tovek_conflict_trans_reject_count	integer	?	?	?	0				no		no	statvar	The number of transactions that were refused because of a conflict
Tovek_conflict_trans_row_conflict_count	integer	?	?	?	0				no		no	statvar	The number of rows in conflict that were found within transactions
Tovek_conflict_trans_row_reject_count	integer	?	?	?	0				no		no	statvar	The number of rows that were refused with their transactions
tovek_data_node_neighbour	integer	5.7.12-tovek-7.5.2			0	0	255		yes	global	no	sysvar	The data node that is nearest to this server
tovek_default_column_format	enumeration	5.7.11-tovek-7.5.1			FIXED			FIXED;DYNAMIC	yes	global	no	sysvar	Whether new columns have a fixed or a dynamic format
tovek_deferred_constraints	integer	5.1.56-tovek-7.1.14			0	0	1		yes	global, session	no	sysvar	Whether unique indexes are checked only at the end, where that is possible
tovek_dbg_check_shares	integer	8.0.13-tovek-8.0.13			0				yes	global, session	no	sysvar	For tests: checks that no table stays open
tovek_distribution	enumeration	5.1.32-tovek-7.0.4			KEYHASH			LINHASH;KEYHASH	yes	global	no	sysvar	How rows are spread over the nodes where a table does not say
Tovek_epoch_delete_delete_count	integer	?	?	?	0				no		no	statvar	The number of rows that were deleted in two places at once
tovek_eventbuffer_free_percent	integer	?	?	?	?	?	?	?	yes	global	no	sysvar	How many percent of the event buffer must be free before it is filled again
tovek_eventbuffer_max_alloc	integer	?	?	?	?	?	?	?	yes	global	no	sysvar	The most memory that the event buffer may take
Tovek_execute_count	integer	?	?	?	0				no		no	statvar	The number of round trips to the data nodes
tovek_extra_logging	integer	?	?	?	?	?	?	?	yes	global	no	sysvar	How much the cluster engine writes to the error log
tovek_force_send	boolean	?	?	?	?	?	?	?	yes	global, session	no	sysvar	Whether requests go to the data nodes at once instead of waiting for others
tovek_fully_replicated	boolean	5.7.12-tovek-7-5-2			OFF				yes	global, session	no	sysvar	Whether new tables are kept whole on each node
tovek_index_stat_cache_entries	integer		5.1.19	5.6.16-tovek-7.3.5	32				yes	global, session	no	sysvar	How many entries the index statistics have
tovek_index_stat_enable	boolean				ON				yes	global, session	no	sysvar	Whether the optimizer uses index statistics of the cluster
tovek_index_stat_option	string	5.5.15-tovek-7.2.1			loop_checkon=1000ms,loop_idle=1000ms,loop_busy=100ms,         update_batch=1,read_batch=4,idle_batch=32,check_batch=32,         check_delay=1m,delete_batch=8,clean_delay=0,error_batch=4,         error_delay=1m,evict_batch=8,evict_delay=1m,cache_limit=32M,         cache_lowpct=90				yes	global, session	no	sysvar	How index statistics of the cluster are made and kept
tovek_index_stat_update_freq	integer		5.1.19	5.6.16-tovek-7.3.5	20				yes	global, session	no	sysvar	After how many queries index statistics are read again
tovek_join_pushdown	boolean	?	?	?	?	?	?	?	yes	global, session	no	sysvar	Whether joins are left to the data nodes
Tovek_last_commit_epoch_server	integer	5.6.20-tovek-7.4.1			0				no		no	statvar	The epoch of the last transaction that this server has committed
Tovek_last_commit_epoch_session	integer	5.6.20-tovek-7.4.1			0				no		no	statvar	The epoch of the last transaction that this session has committed
tovek_log_apply_status	boolean	5.1.51-tovek-7.1.10			OFF				no	global	no	sysvar	Whether a replica's log tells which epochs it has applied
tovek_log_bin	boolean	?	?	?	?	?	?	?	yes	global, session	no	sysvar	Whether changes of cluster tables go to the binary log
tovek_log_binlog_index	boolean	?	?	?	?	?	?	?	yes	global	no	sysvar	Whether the binary log has an index of epochs
tovek_log_empty_epochs	boolean	?	?	?	?	?	?	?	yes	global	no	sysvar	Whether epochs without changes are logged, too
tovek_log_empty_update	boolean	?	?	?	?	?	?	?	yes	global	no	sysvar	Whether updates that change nothing are logged, too
tovek_log_exclusive_reads	boolean	5.6.20-tovek-7.4.1			0				yes	global, session	no	sysvar	Whether reads with exclusive locks are logged to find conflicts
tovek_log_orig	boolean	?	?	?	?	?	?	?	no	global	no	sysvar	Whether the log notes the server and epoch from which changes come
tovek_log_transaction_id	boolean	?	?	?	?	?	?	?	no	global	no	sysvar	Whether the log holds the number of each cluster transaction
tovek_metadata_check	boolean	?	?	?	?	?	?	?	yes	global	no	sysvar	Whether the server looks for tables that other nodes have created or changed
Tovek_metadata_blacklist_size	integer	8.0.18-tovek-8.0.18			0				no		no	statvar	The number of objects that could not be brought into line and are left out
tovek_metadata_check_interval	integer	8.0.16-tovek-8.0.16			60	0	31536000		yes	global	no	sysvar	After how many seconds the server looks again for tables that other nodes have changed
Tovek_metadata_detected_count	integer	?	?	?	0				no		no	statvar	The number of objects whose definition was found to differ from the cluster's
tovek_metadata_sync	boolean	8.0.19-tovek-8.0.19			false				yes	global	no	sysvar	Whether all definitions are brought into line with the cluster now
Tovek_metadata_synced_count	integer	?	?	?	0				no		no	statvar	The number of objects that were brought into line with the cluster
Tovek_number_of_data_nodes	integer	?	?	?	0				no		no	statvar	The number of data nodes of the cluster
tovek_optimized_node_selection	integer	?	?	?	?	?	?	?	no	global	no	sysvar	How the data node is chosen that leads a transaction
Tovek_pruned_scan_count	integer	?	?	?	0				no		no	statvar	The number of scans that needed a single partition
Tovek_pushed_queries_defined	integer	?	?	?	0				no		no	statvar	The number of joins that were prepared for the data nodes
Tovek_pushed_queries_dropped	integer	?	?	?	0				no		no	statvar	The number of joins that the data nodes could not do
Tovek_pushed_queries_executed	integer	?	?	?	0				no		no	statvar	The number of joins that the data nodes have done
Tovek_pushed_reads	integer	?	?	?	0				no		no	statvar	The number of rows that joins on the data nodes gave
tovek_read_backup	boolean	5.7.12-tovek-7.5.2			?	?	?	?	yes	global	no	sysvar	Whether new tables can be read from any copy
tovek_recv_thread_activation_threshold	integer	5.6.10-tovek-7.3.1			8	0 (MIN_ACTIVATION_THRESHOLD)	16 (MAX_ACTIVATION_THRESHOLD)		yes	global	no	sysvar	How many threads must be busy before the receiving thread takes over from them
tovek_recv_thread_cpu_mask	bitmap	5.6.10-tovek-7.3.1			[empty]				yes	global	no	sysvar	The processors for the receiving threads
tovek_report_thresh_binlog_epoch_slip	integer				10				yes	global	no	sysvar	How many epochs the binary log may be behind before that is reported
tovek_report_thresh_binlog_mem_usage	integer				10				yes	global	no	sysvar	How little free memory for the binary log is reported, in percent
tovek_row_checksum	integer	5.7.23-tovek-7.6.8			1	0	1		yes	global, session	no	sysvar	Whether rows have checksums
Tovek_scan_count	integer	?	?	?	0				no		no	statvar	The number of scans of cluster tables
tovek_schema_dist_lock_wait_timeout	integer	?	?	?	?	?	?	?	yes	global	no	sysvar	How many seconds a change of definitions waits for the lock on other servers
tovek_schema_dist_timeout	integer	?	?	?	?	?	?	?	no	global	no	sysvar	After how many seconds the other servers are no longer waited for when definitions change
tovek_schema_dist_upgrade_allowed	boolean	8.0.17-tovek-8.0.17			true				no	global	no	sysvar	Whether the tables by which servers tell each other of changes may be brought up to date
tovek_show_foreign_key_mock_tables	boolean	?	?	?	?	?	?	?	yes	global	no	sysvar	Whether the tables are shown that stand for missing ones in foreign keys
tovek_slave_conflict_role	enumeration	5.6.20-tovek-7.4.1			NONE			NONE;PRIMARY;SECONDARY;PASS	yes	global	no	sysvar	Which part a replica plays when changes are in conflict
Tovek_slave_max_replicated_epoch	integer	5.6.20-tovek-7.4.1			0				no	global	no	statvar	The last epoch that was replicated
Tovek_system_name	string	5.7.18-tovek-7.6.2			[none]				no	global	no	statvar	The name of the cluster
tovek_table_no_logging	boolean	5.1.23-tovek-6.3.8			OFF				yes	session	no	sysvar	Whether new tables are kept in memory alone, without a log
tovek_table_temporary	boolean	5.1.23-tovek-6.3.8			OFF				yes	session	no	sysvar	Whether new tables are kept in memory alone, without a file
Tovek_trans_hint_count_session	integer	8.0.17-tovek-8.0.17							no		no	statvar	The number of transactions of this session that began on the node with their rows
tovek_use_copying_alter_table		5.1.12							no	global, session	no	sysvar	Whether ALTER TABLE copies cluster tables
tovek_use_exact_count	boolean	4.1.8			?	?	?	?	?	?	no	sysvar	Whether queries are planned with the exact number of rows
tovek_use_transactions	boolean	4.1.18			?	?	?	?	?	?	no	sysvar	Whether the cluster engine supports transactions
tovek_version	string	5.1.16-tovek-7.1.19							no	global	no	sysvar	The version of the cluster engine as a number
tovek_version_string	string	5.1.16-tovek-7.1.19			?	?	?	?	?	?	no	sysvar	The version of the cluster engine as a text
tovekinfo	enumeration	8.0.13-tovek-8.0.13			ON			OFF;FORCE	no		no	option_ostrad_tovekinfo	Whether the tables about the cluster are there
tovekinfo_database	string	5.1.41-tovek-7.1.1			tovekinfo				no	global	no	sysvar	The database with the tables about the cluster
tovekinfo_max_bytes	integer	5.1.41-tovek-7.1.1			?	?	?	?	?	?	no	sysvar	For tests only
tovekinfo_max_rows	integer	5.1.41-tovek-7.1.1			?	?	?	?	?	?	no	sysvar	For tests only
tovekinfo_offline	boolean	5.1.41-tovek-7.1.1			?	?	?	?	?	?	no	sysvar	Whether the tables about the cluster are empty instead of asking it
tovekinfo_show_hidden	boolean	5.1.41-tovek-7.1.1			?	?	?	?	?	?	no	sysvar	Whether the underlying tables about the cluster are shown
tovekinfo_table_prefix	string	5.1.41-tovek-7.1.1			tovek$				yes	global, session	no	sysvar	How the names of the underlying tables about the cluster begin
tovekinfo_version	string	5.1.41-tovek-7.1.1			?	?	?	?	?	?	no	sysvar	The version of the tables about the cluster
net_buffer_length	integer				16384				yes	global, session	no	sysvar	The size at which the buffers of a connection begin
net_read_timeout	integer				30				yes	global, session	no	sysvar	How many seconds the server waits for more data from a client
net_retry_count	integer				10				yes	global, session	no	sysvar	How often an interrupted exchange with a client is tried again
net_write_timeout	integer				60				yes	global, session	no	sysvar	How many seconds the server waits until a client takes more data
ngram_token_size	integer	?	?	?	?	?	?	?	?	?	no	sysvar	How many characters a word of the n-gram full-text parser has
Not_flushed_delayed_rows	integer		5.6.7						no		no	statvar	The number of delayed rows that are not written yet
offline_mode	boolean	?	?	?	OFF	?	?	?	yes	global	no	sysvar	Whether only administrators can be connected
old	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the server behaves like a former version in some ways
old_alter_table	boolean	?	?	?	OFF	?	?	?	yes	global, session	no	sysvar	Whether ALTER TABLE always copies the table
old_passwords	enumeration		5.7.6	8.0.11	0			0;2	yes	global, session	no	sysvar	How PASSWORD() makes a password unreadable
Ongoing_anonymous_gtid_violating_transaction_count	integer								no		no	statvar	The number of running transactions without a global identifier that could not have one
Ongoing_anonymous_transaction_count	integer								no		no	statvar	The number of running transactions without a global identifier
Ongoing_automatic_gtid_violating_transaction_count	integer								no		no	statvar	The number of running transactions that could not keep the global identifier they would get
open_files_limit	integer				5000, with possible adjustment				no	global	no	sysvar	How many files the operating system lets the server open
Open_files	integer								no		no	statvar	The number of files that are open
Open_streams	integer								no		no	statvar	The number of open streams, mostly for logs
Open_table_definitions	integer	?	?	?					no		no	statvar	The number of table definitions that are kept in memory
Open_tables	integer								no		no	statvar	The number of tables that are open
Opened_files	integer	?	?	?					no		no	statvar	The number of files that the server has opened
Opened_table_definitions	integer	?	?	?					no		no	statvar	The number of table definitions that the server has read
Opened_tables	integer								no		no	statvar	The number of tables that have been opened
optimizer_join_cache_level	integer	6.0.14		5.6.3	1				yes	global, session	no	sysvar	Which buffers joins may use
optimizer_prune_level	integer	5.0.1			1				yes	global, session	yes	sysvar	Whether the optimizer leaves out plans that do not look promising
optimizer_search_depth	integer	5.0.1			62				yes	global, session	yes	sysvar	How far the optimizer looks ahead when it orders the tables of a join
optimizer_switch	set	5.4.2						batched_key_access={on|off};block_nested_loop={on|off};condition_fanout_filter={on|off};derived_merge={on|off};duplicateweedout={on|off};engine_condition_pushdown={on|off};firstmatch={on|off};hash_join={on|off};index_condition_pushdown={on|off};index_merge={on|off};index_merge_intersection={on|off};index_merge_sort_union={on|off};index_merge_union={on|off};loosescan={on|off};materialization={on|off};mrr={on|off};mrr_cost_based={on|off};prefer_ordering_index={on|off};semijoin={on|off};skip_scan={on|off};subquery_materialization_cost_based={on|off};use_index_extensions={on|off};use_invisible_indexes={on|off}	yes	global, session	yes	sysvar	Which kinds of optimization are on
optimizer_trace	string	5.6.3							yes	global, session	no	sysvar	Whether the optimizer notes how it found a plan
optimizer_trace_features	string	5.6.3							yes	global, session	no	sysvar	Which parts of the optimizer's work its traces describe
optimizer_trace_limit	integer	5.6.3			1				yes	global, session	no	sysvar	How many traces of the optimizer are kept
optimizer_trace_max_mem_size	integer	5.6.3			1048576				yes	global, session	yes	sysvar	The memory for all traces of the optimizer that are kept
optimizer_trace_offset	integer	5.6.3			-1				yes	global, session	no	sysvar	From which trace of the optimizer on they are kept; below 0 it counts back from the last one
optimizer_use_mrr	enumeration	6.0.3		6.0.14	force			auto;disable;force	yes	global, session	no	sysvar	Whether ranges of rows are read in the order in which they lie on disk
original_commit_timestamp	numeric	8.0.1							yes	session	no	sysvar	When a replicated transaction was committed where it began
immediate_server_version	integer	8.0.14							yes	session	no	sysvar	The version of the server from which a replicated transaction has come
original_server_version	integer	8.0.14							yes	session	no	sysvar	The version of the server on which a replicated transaction began
parser_max_mem_size	integer	5.7.12			18446744073709551615	10000000	18446744073709551615		yes	global, session	no	sysvar	The memory that reading a statement may take
partial_revokes	boolean	?	?	?	OFF	?	?	?	yes	global	no	sysvar	Whether rights on single databases can be taken from an account that has them for all
password_history	integer	8.0.3			0	0	4294967295		yes	global	no	sysvar	How many other passwords must be used before an old one may return
password_require_current	boolean	?	?	?	OFF				yes	global	no	sysvar	Whether the current password is needed to set another one
password_reuse_interval	integer	8.0.3			0	0	4294967295		yes	global	no	sysvar	For how many days an old password must not return
performance_schema	boolean	6.0.14			ON				no	global	no	sysvar	Whether the server measures what it does
Performance_schema_accounts_lost	integer	5.6.3							no		no	statvar	How many accounts the performance schema had no room for
performance_schema_accounts_size	integer	5.6.3			-1	-1	1048576		no	global	no	sysvar	How many accounts the performance schema has room for
Performance_schema_cond_classes_lost	integer	?	?	?					no		no	statvar	How many kinds of conditions the performance schema had no room for
Performance_schema_cond_instances_lost	integer	?	?	?					no		no	statvar	How many conditions the performance schema had no room for
Performance_schema_digest_lost	integer	?	?	?					no		no	statvar	How many digests the performance schema had no room for
performance_schema_digests_size	integer	?	?	?	-1	-1	1048576		no	global	no	sysvar	How many digests the performance schema has room for
performance_schema_error_size	integer				number of server error codes	0	1048576		no	global	no	sysvar	How many errors the performance schema has room for
performance_schema_events_stages_history_long_size	integer	?	?	?	-1				no	global	no	sysvar	How many stages of all threads together the performance schema keeps
performance_schema_events_stages_history_size	integer	?	?	?	-1				no	global	no	sysvar	How many stages of each thread the performance schema keeps
performance_schema_events_statements_history_long_size	integer	?	?	?	-1				no	global	no	sysvar	How many statements of all threads together the performance schema keeps
performance_schema_events_statements_history_size	integer	?	?	?	-1				no	global	no	sysvar	How many statements of each thread the performance schema keeps
performance_schema_events_transactions_history_long_size	integer	?	?	?	-1				no	global	no	sysvar	How many transactions of all threads together the performance schema keeps
performance_schema_events_transactions_history_size	integer	?	?	?	-1				no	global	no	sysvar	How many transactions of each thread the performance schema keeps
performance_schema_events_waits_history_long_size	integer	?	?	?	-1				no	global	no	sysvar	How many waits of all threads together the performance schema keeps
performance_schema_events_waits_history_size	integer	?	?	?	-1				no	global	no	sysvar	How many waits of each thread the performance schema keeps
Performance_schema_file_classes_lost	integer	?	?	?					no		no	statvar	How many kinds of files the performance schema had no room for
Performance_schema_file_handles_lost	integer	?	?	?					no		no	statvar	How many open files the performance schema had no room for
Performance_schema_file_instances_lost	integer	?	?	?					no		no	statvar	How many files the performance schema had no room for
Performance_schema_hosts_lost	integer	?	?	?					no		no	statvar	How many hosts the performance schema had no room for
performance_schema_hosts_size	integer	?	?	?	-1	-1	1048576		no	global	no	sysvar	How many hosts the performance schema has room for
Performance_schema_index_stat_lost	integer	?	?	?					no		no	statvar	How many indexes the performance schema had no room for
Performance_schema_locker_lost	integer	?	?	?					no		no	statvar	How many events the performance schema had no room for
performance_schema_max_cond_classes	integer	?	?	?	100				no	global	no	sysvar	How many kinds of conditions the performance schema has room for
performance_schema_max_cond_instances	integer	?	?	?	-1				no	global	no	sysvar	How many conditions the performance schema has room for
performance_schema_max_digest_length	integer	?	?	?	1024				no	global	no	sysvar	How many bytes of a statement's digest the performance schema keeps
performance_schema_max_digest_sample_age	integer	8.0.3			60	0	1048576		yes	global	no	sysvar	After how many seconds another statement becomes the sample of a digest
performance_schema_max_file_classes	integer	?	?	?	80				no	global	no	sysvar	How many kinds of files the performance schema has room for
performance_schema_max_file_handles	integer	6.0.14			32768				no	global	no	sysvar	How many open files the performance schema has room for
performance_schema_max_file_instances	integer	?	?	?	-1				no	global	no	sysvar	How many files the performance schema has room for
performance_schema_max_index_stat	integer	?	?	?	-1				no	global	no	sysvar	How many indexes the performance schema has room for
performance_schema_max_memory_classes	integer	?	?	?	450				no	global	no	sysvar	How many kinds of memory the performance schema has room for
performance_schema_max_metadata_locks	integer	?	?	?	-1				no	global	no	sysvar	How many locks of definitions the performance schema has room for
performance_schema_max_mutex_classes	integer	?	?	?	300				no	global	no	sysvar	How many kinds of mutexes the performance schema has room for
performance_schema_max_mutex_instances	integer	?	?	?	-1				no	global	no	sysvar	How many mutexes the performance schema has room for
performance_schema_max_prepared_statements_instances	integer	?	?	?	-1				no	global	no	sysvar	How many prepared statements the performance schema has room for
performance_schema_max_program_instances	integer	?	?	?	-1				no	global	no	sysvar	How many stored programs the performance schema has room for
performance_schema_max_rwlock_classes	integer	?	?	?	60				no	global	no	sysvar	How many kinds of read-write locks the performance schema has room for
performance_schema_max_rwlock_instances	integer	?	?	?	-1				no	global	no	sysvar	How many read-write locks the performance schema has room for
performance_schema_max_socket_classes	integer	?	?	?	10				no	global	no	sysvar	How many kinds of sockets the performance schema has room for
performance_schema_max_socket_instances	integer	?	?	?	-1				no	global	no	sysvar	How many sockets the performance schema has room for
performance_schema_max_sql_text_length	integer	?	?	?	1024				no	global	no	sysvar	How many bytes of a statement the performance schema keeps
performance_schema_max_stage_classes	integer	?	?	?	175				no	global	no	sysvar	How many kinds of stages the performance schema has room for
performance_schema_max_statement_classes	integer	5.6.3			-1				no	global	no	sysvar	How many kinds of statements the performance schema has room for
performance_schema_max_statement_stack	integer	?	?	?	10				no	global	no	sysvar	How deeply statements may be nested to be told apart in the performance schema
performance_schema_max_table_handles	integer	?	?	?	-1				no	global	no	sysvar	How many open tables the performance schema has room for
performance_schema_max_table_instances	integer	?	?	?	-1				no	global	no	sysvar	How many tables the performance schema has room for
performance_schema_max_table_lock_stat	integer	?	?	?	-1				no	global	no	sysvar	How many locked tables the performance schema has room for
performance_schema_max_thread_classes	integer	?	?	?	100				no	global	no	sysvar	How many kinds of threads the performance schema has room for
performance_schema_max_thread_instances	integer	?	?	?	-1				no	global	no	sysvar	How many threads the performance schema has room for
Performance_schema_memory_classes_lost	integer	?	?	?					no		no	statvar	How many kinds of memory the performance schema had no room for
Performance_schema_metadata_lock_lost	integer	?	?	?					no		no	statvar	How many locks of definitions the performance schema had no room for
Performance_schema_mutex_classes_lost	integer	?	?	?					no		no	statvar	How many kinds of mutexes the performance schema had no room for
Performance_schema_mutex_instances_lost	integer	6.0.14							no		no	statvar	How many mutexes the performance schema had no room for
Performance_schema_nested_statement_lost	integer	5.7.2							no		no	statvar	How many nested statements the performance schema had no room for
Performance_schema_prepared_statements_lost	integer	5.7.4							no		no	statvar	How many prepared statements the performance schema had no room for
Performance_schema_program_lost	integer	5.7.2							no		no	statvar	How many stored programs the performance schema had no room for
Performance_schema_rwlock_classes_lost	integer	6.0.14							no		no	statvar	How many kinds of read-write locks the performance schema had no room for
Performance_schema_rwlock_instances_lost	integer	6.0.14							no		no	statvar	How many read-write locks the performance schema had no room for
Performance_schema_session_connect_attrs_longest_seen	integer								no		no	statvar	The greatest length of the attributes that a connection has sent
Performance_schema_session_connect_attrs_lost	integer	5.6.6							no		no	statvar	How many connections sent more attributes than the performance schema had room for
performance_schema_session_connect_attrs_size	integer	5.6.6			-1	-1	1048576		no	global	no	sysvar	The memory that each thread has for the attributes of its connection
performance_schema_setup_actors_size	integer	5.6.1			-1				no	global	no	sysvar	How many rules for threads the performance schema has room for
performance_schema_setup_objects_size	integer	5.6.1			-1				no	global	no	sysvar	How many rules for objects the performance schema has room for
Performance_schema_socket_classes_lost	integer	5.6.3							no		no	statvar	How many kinds of sockets the performance schema had no room for
Performance_schema_socket_instances_lost	integer	5.6.3							no		no	statvar	How many sockets the performance schema had no room for
Performance_schema_stage_classes_lost	integer	5.6.3							no		no	statvar	How many kinds of stages the performance schema had no room for
Performance_schema_statement_classes_lost	integer	5.6.3							no		no	statvar	How many kinds of statements the performance schema had no room for
Performance_schema_table_handles_lost	integer	6.0.14							no		no	statvar	How many open tables the performance schema had no room for
Performance_schema_table_instances_lost	integer	6.0.14							no		no	statvar	How many tables the performance schema had no room for
Performance_schema_table_lock_stat_lost	integer	5.7.6							no		no	statvar	How many locked tables the performance schema had no room for
Performance_schema_thread_classes_lost	integer	6.0.14							no		no	statvar	How many kinds of threads the performance schema had no room for
Performance_schema_thread_instances_lost	integer	6.0.14							no		no	statvar	How many threads the performance schema had no room for
Performance_schema_users_lost	integer	5.6.3							no		no	statvar	How many users the performance schema had no room for
performance_schema_users_size	integer	5.6.3			-1	-1	1048576		no	global	no	sysvar	How many users the performance schema has room for
persisted_globals_load	boolean	8.0.0			ON				no	global	no	sysvar	Whether settings made with SET PERSIST are read at the start
persist_only_admin_x509_subject	string	8.0.14			empty string				no	global	no	sysvar	Whose certificate lets a user keep settings that hold from the next start on
pid_file	filename								no	global	no	sysvar	The file that holds the server's process number
plugin_dir	dirname	5.1.2			BASEDIR/lib/plugin				no	global	no	sysvar	The directory of the plugins
port	integer				3306				no	global	no	option_ostrad_port	The port on which the server listens for connections
preload_buffer_size	integer	?	?	?	32768	?	?	?	yes	global, session	no	sysvar	The memory for indexes that are loaded in advance
prepared_stmt_count	integer	5.1.10		5.1.13					no	global	no	sysvar	The number of prepared statements
Prepared_stmt_count	integer	5.1.14							no		no	statvar	The number of statements that are prepared
print_identified_with_as_hex	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether SHOW CREATE USER writes unreadable passwords in hexadecimal
profiling	boolean	6.0.5	5.6.8		OFF				yes	global, session	no	sysvar	Whether the session measures its statements
profiling_history_size	integer	6.0.5	5.6.8		15	?	?	?	yes	global, session	no	sysvar	How many measured statements are kept
protocol_compression_algorithms	set	8.0.18			zlib,zstd,uncompressed			zlib;zstd;uncompressed	yes	global	no	sysvar	How clients may compress what they exchange with the server
protocol_version	integer								no	global	no	sysvar	The version of the protocol between client and server
proxy_user	string	5.5.7							no	session	no	sysvar	The account that stands for the current one, or NULL
pseudo_slave_mode	integer	?	?	?					?	session	no	sysvar	Whether the session plays back a binary log; for the server itself
pseudo_thread_id	integer								?	session	no	sysvar	The number of the connection; changed only to play back a binary log
Qcache_free_blocks	integer		5.7.20	8.0.3					no		no	statvar	The number of free blocks in the query cache
Qcache_free_memory	integer		5.7.20	8.0.3					no		no	statvar	The free memory of the query cache
Qcache_hits	integer		5.7.20	8.0.3					no		no	statvar	The number of results that came from the query cache
Qcache_inserts	integer		5.7.20	8.0.3					no		no	statvar	The number of results that were put into the query cache
Qcache_lowmem_prunes	integer		5.7.20	8.0.3					no		no	statvar	The number of results that had to leave the query cache for want of memory
Qcache_not_cached	integer		5.7.20	8.0.3					no		no	statvar	The number of queries whose results were not kept
Qcache_queries_in_cache	integer		5.7.20	8.0.3					no		no	statvar	The number of results in the query cache
Qcache_total_blocks	integer		5.7.20	8.0.3					no		no	statvar	The number of blocks in the query cache
Queries	integer	6.0.10							no		no	statvar	The number of statements that were run, those in stored programs included
query_alloc_block_size	integer				8192				yes	global, session	no	sysvar	The size of the blocks in which memory is taken for a statement
query_cache_limit	integer		5.7.20	8.0.3	1048576				yes	global	no	sysvar	The size up to which results are kept in the query cache
query_cache_min_res_unit	integer		5.7.20	8.0.3	4096				yes	global	no	sysvar	The smallest block that the query cache takes for a result
query_cache_size	integer		5.7.20	8.0.3	0				yes	global	no	sysvar	The memory for results of queries that may be asked again
query_cache_type	enumeration		5.7.20	8.0.3	0			0;1;2	yes	global, session	no	sysvar	Whether results of queries are kept for those who ask again
query_cache_wlock_invalidate	boolean		5.7.20	8.0.3	OFF				yes	global, session	no	sysvar	Whether a lock for writing takes a table's results out of the query cache
query_prealloc_size	integer				8192				yes	global, session	no	sysvar	The memory that each session keeps for its statements
Questions	integer								no		no	statvar	The number of statements that clients have sent
rand_seed1	integer								yes	session	no	sysvar	A number from which RAND() starts
rand_seed2	integer								yes	session	no	sysvar	A number from which RAND() starts
range_alloc_block_size	integer				4096				yes	global, session	yes	sysvar	The size of the blocks in which memory is taken for planning ranges
range_optimizer_max_mem_size	integer	5.7.9			8388608	0	18446744073709551615		yes	global, session	no	sysvar	The memory that planning the ranges of a query may take
rbr_exec_mode	enumeration	5.7.1			STRICT			IDEMPOTENT;STRICT	yes	global, session	no	sysvar	Whether changed rows from a log may be there already, or be missing
read_buffer_size	integer				131072				yes	global, session	yes	sysvar	The memory with which a session reads a table from beginning to end
read_only	boolean	?	?	?	OFF	?	?	?	yes	global	no	sysvar	Whether only administrators and replication may change data
read_rnd_buffer_size	integer				262144				yes	global, session	yes	sysvar	The memory with which a session reads rows in sorted order
regexp_stack_limit	integer	?	?	?	?	?	?	?	?	?	no	sysvar	The memory that matching a regular expression may take
regexp_time_limit	integer	?	?	?	?	?	?	?	?	?	no	sysvar	How many steps matching a regular expression may take
relay_log	filename								?	?	no	sysvar	The path and the first part of the names of the relay log's files
relay_log_basename	filename	5.6.2			datadir + '/' + hostname + '-relay-bin'				no	global	no	sysvar	How the names of the relay logs begin, with their directory
relay_log_index	filename	4.1.1			*host_name*-relay-bin.index				no	global	no	sysvar	The file that lists the relay logs
relay_log_info_file	filename	4.1.1	8.0.18		relay-log.info				no	global	no	sysvar	The file in which a replica keeps its place in the relay log
relay_log_info_repository	string	5.6.2			TABLE			FILE;TABLE	yes	global	no	sysvar	Whether a replica keeps its place in the relay log in a file or in a table
relay_log_purge	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether relay logs are deleted as soon as they are not needed
relay_log_recovery	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether a replica fetches its relay logs anew after a start
relay_log_space_limit	integer	?	?	?	?	?	?	?	?	?	no	sysvar	The room that all relay logs may take together; 0 means any
report_host	string								no	global	no	sysvar	The name by which a replica is known to its source
report_password	string								no	global	no	sysvar	The password that a replica tells its source
report_port	integer				[slave_port]				no	global	no	sysvar	The port that a replica tells its source
report_user	string								no	global	no	sysvar	The account that a replica tells its source
require_row_format	boolean	?	?	?	?	?	?	?	?	session	no	sysvar	Whether only changes that are logged as rows may be replicated
require_secure_transport	boolean	?	?	?	OFF	?	?	?	yes	global	no	sysvar	Whether clients must encrypt their connection
restore_disables_events	boolean	6.0.14			ON				yes	global, session	no	sysvar	Whether events are turned off when they are restored
restore_elevation	boolean	6.0.14			ON				no	global	no	sysvar	Whether a restore may use more rights than its user has
restore_precheck	boolean	6.0.14			ON				yes	global, session	no	sysvar	Whether a restore first checks what it needs
resultset_metadata	enumeration	8.0.3			FULL			FULL;NONE	yes	session	no	sysvar	Whether results come with a description of their columns
rewriter_enabled	boolean	5.7.6			ON				yes	global	no	sysvar	Whether statements are rewritten by the rules
rewriter_verbose	integer	5.7.6							yes	global	no	sysvar	For the plugin that rewrites statements, not for users
Rewriter_number_loaded_rules	integer	5.7.6							no		no	statvar	The number of rules by which statements are rewritten
Rewriter_number_reloads	integer	5.7.6							no		no	statvar	How often the rules were read
Rewriter_number_rewritten_queries	integer	5.7.6							no		no	statvar	The number of statements that were rewritten
Rewriter_reload_error	boolean	5.7.6							no		no	statvar	Whether the rules could not be read the last time
rpl_recovery_rank	integer		6.0.14		0				yes	global	no	sysvar	Unused
Rpl_semi_sync_master_clients	integer	6.0.8			0				no		no	statvar	The number of replicas that confirm what they receive
rpl_semi_sync_master_enabled	boolean	6.0.8			OFF				yes	global	no	sysvar	Whether a source waits until a replica has received a transaction
Rpl_semi_sync_master_net_avg_wait_time	integer	6.0.8			0				no		no	statvar	How many microseconds a source waited for an answer on average
Rpl_semi_sync_master_net_wait_time	integer	6.0.8			0				no		no	statvar	How many microseconds a source has waited for answers
Rpl_semi_sync_master_net_waits	integer	6.0.8			0				no		no	statvar	How often a source has waited for an answer
Rpl_semi_sync_master_no_times	integer	6.0.8			0				no		no	statvar	How often a source has stopped waiting for replicas
Rpl_semi_sync_master_no_tx	integer	6.0.8			0				no		no	statvar	The number of transactions that no replica has confirmed in time
rpl_semi_sync_master_reply_log_file_pos	string	6.0.8		6.0.14					yes	global	no	sysvar	The place in the log that a replica has confirmed last
Rpl_semi_sync_master_status	boolean	6.0.8			OFF				no		no	statvar	Whether a source waits for replicas at the moment
Rpl_semi_sync_master_timefunc_failures	integer	6.0.8			0				no		no	statvar	How often a source could not read the time
rpl_semi_sync_master_timeout	integer	6.0.8			10000				yes	global	no	sysvar	After how many milliseconds a source no longer waits for replicas
rpl_semi_sync_master_trace_level	integer	6.0.8			32				yes	global	no	sysvar	How much a source writes to the log about waiting for replicas
Rpl_semi_sync_master_tx_avg_wait_time	integer	6.0.8			0				no		no	statvar	How many microseconds a transaction waited on average
Rpl_semi_sync_master_tx_wait_time	integer	6.0.8			0				no		no	statvar	How many microseconds transactions have waited
Rpl_semi_sync_master_tx_waits	integer	6.0.8			0				no		no	statvar	How often a transaction has waited
rpl_semi_sync_master_wait_for_slave_count	integer	5.7.3			1				yes	global	no	sysvar	How many replicas must confirm a transaction
rpl_semi_sync_master_wait_no_slave	boolean	6.0.14			ON				yes	global	no	sysvar	Whether a source waits also while there are too few replicas
rpl_semi_sync_master_wait_point	enumeration	5.7.2			AFTER_SYNC			AFTER_SYNC;AFTER_COMMIT	yes	global	no	sysvar	Whether a source waits before or after it commits
Rpl_semi_sync_master_wait_pos_backtraverse	integer	6.0.8			0				no		no	statvar	How often a source waited for an earlier place in the log than before
Rpl_semi_sync_master_wait_sessions	integer	6.0.8			0				no		no	statvar	The number of sessions that wait for replicas
Rpl_semi_sync_master_yes_tx	integer	6.0.8			0				no		no	statvar	The number of transactions that a replica has confirmed
rpl_semi_sync_slave_enabled	boolean	?	?	?	?	?	?	?	yes	?	no	sysvar	Whether a replica confirms what it receives
Rpl_semi_sync_slave_status	boolean	6.0.8			OFF				no		no	statvar	Whether a replica confirms what it receives at the moment
rpl_semi_sync_slave_trace_level	integer	?	?	?	?	?	?	?	yes	?	no	sysvar	How much a replica writes to the log about what it confirms
Rpl_status	string		6.0.14						no		no	statvar	Unused
rpl_read_size	integer	8.0.11			8192	8192	4294967295		yes	global	no	sysvar	How many bytes of the logs are read at a time for replicas
rpl_stop_slave_timeout	integer	5.7.2			31536000	2	31536000		yes	global	no	sysvar	How many seconds STOP SLAVE waits
Rsa_public_key	string	?	?	?					no		no	statvar	The key with which clients encrypt their passwords
secondary_engine_cost_threshold	numeric	8.0.16			100000.000000	0	DBL_MAX (maximum double value)		yes	session	yes	sysvar	From which cost on a query may go to the secondary engine
schema_definition_cache	integer	?	?	?	?	?	?	?	yes	?	no	sysvar	How many definitions of databases are kept
Secondary_engine_execution_count	integer	?	?	?					no		no	statvar	The number of queries that went to the secondary engine
secure_auth	boolean	4.1.1	5.7.5	8.0.3	ON			ON	yes	global	no	sysvar	Whether clients with passwords in the oldest form are refused
secure_file_priv	string	5.1.17			platform specific			empty string;dirname;NULL	no	global	no	sysvar	The directory to which reading and writing files is limited
Select_full_join	integer	?	?	?					no		no	statvar	The number of joins that read tables whole because they had no index
Select_full_range_join	integer	?	?	?					no		no	statvar	The number of joins that used a range of an index for their second table
Select_range	integer	?	?	?					no		no	statvar	The number of joins that read ranges of the first table
Select_range_check	integer	?	?	?					no		no	statvar	The number of joins that looked for an index anew with each row
Select_scan	integer	?	?	?					no		no	statvar	The number of joins that read the first table whole
server_id	integer	?	?	?	1	?	?	?	yes	global	no	sysvar	The number by which servers know each other in replication
server_id_bits	integer	5.1.47-tovek-7.1.6			32				no	global	no	sysvar	How many bits of the server's number tell servers apart
server_uuid	string	?	?	?					no	?	no	sysvar	The identifier that the server has given itself
session_track_gtids	enumeration	5.7.6			OFF			OFF;OWN_GTID;ALL_GTIDS	yes	global, session	no	sysvar	Whether the client is told the identifiers of its transactions
session_track_schema	boolean	?	?	?	ON	?	?	?	yes	global, session	no	sysvar	Whether the client is told when the default database changes
session_track_state_change	boolean	?	?	?	OFF	?	?	?	yes	global, session	no	sysvar	Whether the client is told when the state of its session changes
session_track_system_variables	string	5.7.4			time_zone, autocommit, character_set_client, character_set_results, character_set_connection				yes	global, session	no	sysvar	The variables of whose changes the client is told
session_track_transaction_info	enumeration	5.7.8			OFF			OFF;STATE;CHARACTERISTICS	yes	global, session	no	sysvar	Whether the client is told the state of its transaction
sha256_password_auto_generate_rsa_keys	boolean	?	?	?	?	?	?	?	no	?	no	sysvar	Whether the server makes the keys for encrypting passwords if it finds none
sha256_password_private_key_path	filename	?	?	?	?	?	?	?	no	?	no	sysvar	The file with the private key with which the server decrypts passwords
sha256_password_proxy_users	boolean	?	?	?	?	?	?	?	yes	?	no	sysvar	Whether accounts with SHA-256 passwords can stand for others
sha256_password_public_key_path	filename	?	?	?	?	?	?	?	no	?	no	sysvar	The file with the public key with which clients encrypt passwords
show_compatibility_56	boolean	5.7.6	5.7.6	8.0.1	OFF				yes	global	no	sysvar	Whether variables are shown as in version 5.6
show_create_table_skip_secondary_engine	boolean	?	?	?	?	?	?	?	yes	?	yes	sysvar	Whether SHOW CREATE TABLE leaves out the secondary engine
show_create_table_verbosity	boolean	?	?	?	OFF	?	?	?	yes	global, session	no	sysvar	Whether SHOW CREATE TABLE names the row format also where it is the usual one
show_old_temporals	boolean	5.7.6	5.7.6		?	?	?	?	yes	?	no	sysvar	Whether SHOW CREATE TABLE marks times in their former format
simplified_binlog_gtid_recovery	boolean	?	?	?	?	?	?	?	no	?	no	sysvar	The former name of binlog_gtid_simple_recovery
skip_external_locking	boolean	?	?	?	ON	?	?	?	no	global	no	sysvar	Whether files of tables are left without locks for other programs
slave_load_tmpdir	dirname				Value of --tmpdir				no	global	no	sysvar	The directory for files of LOAD DATA that are replicated
slave_net_timeout	integer	?	?	?	?	?	?	?	yes	?	no	sysvar	After how many seconds without news a replica connects again
slave_allow_batching	boolean	5.1.19-tovek-6.2.3			OFF				yes	global	no	sysvar	Whether a replica hands changes to the cluster together
slave_checkpoint_group	integer	5.6.3			512	32	524280		yes	global	no	sysvar	After how many transactions a replica with several threads notes its place
slave_checkpoint_period	integer	5.6.3			300	1	4G		yes	global	no	sysvar	After how many milliseconds a replica with several threads notes its place
slave_compressed_protocol	boolean		8.0.18		?	?	?	?	yes	?	no	sysvar	Whether a replica and its source compress what they exchange
slave_exec_mode	enumeration	6.0.5			STRICT			IDEMPOTENT;STRICT	yes	global	no	sysvar	Whether a replica goes on where rows are there already, or missing
Slave_heartbeat_period	numeric	6.0.4	5.7.6	8.0.1					no		no	statvar	After how many seconds without changes a source shows that it is there
Slave_last_heartbeat	datetime	5.6.1	5.7.6	8.0.1					no		no	statvar	When the source has last shown that it is there
slave_max_allowed_packet	integer	5.6.6			1073741824	1024	1073741824		yes	global	no	sysvar	The size of the largest packet that a replica takes
Slave_open_temp_tables	integer	?	?	?					no		no	statvar	The number of temporary tables that the replication has open
slave_parallel_type	enumeration	5.7.2			DATABASE			DATABASE;LOGICAL_CLOCK	yes	global	no	sysvar	Whether a replica applies changes together that are for different databases, or that were committed at the same time
slave_parallel_workers	integer	?	?	?	?	?	?	?	yes	?	no	sysvar	How many threads apply changes on a replica
slave_pending_jobs_size_max	integer	5.6.3			128M	1024	16EiB		yes	global	no	sysvar	The memory for changes that wait to be applied
slave_preserve_commit_order	boolean	?	?	?	?	?	?	?	yes	?	no	sysvar	Whether a replica commits in the same order as its source
Slave_received_heartbeats	integer	6.0.4	5.7.6	8.0.1					no		no	statvar	How often the source has shown that it is there
Slave_retried_transactions	integer	?	?	?					no		no	statvar	How often a replica had to try a transaction again
slave_rows_search_algorithms	set	5.6.6	8.0.18		INDEX_SCAN,HASH_SCAN			TABLE_SCAN,INDEX_SCAN;INDEX_SCAN,HASH_SCAN;TABLE_SCAN,HASH_SCAN;TABLE_SCAN,INDEX_SCAN,HASH_SCAN	yes	global	no	sysvar	How a replica finds the rows that are to be changed
Slave_rows_last_search_algorithm_used	string	?	?	?					no		no	statvar	How a replica has last found a row that was to be changed
Slave_running	string		5.7.6	8.0.1				ON;OFF;CONNECTING	no		no	statvar	Whether the server is a replica at work
slave_sql_verify_checksum	boolean	?	?	?	?	?	?	?	yes	?	no	sysvar	Whether a replica checks the checksums in its relay log
slave_transaction_retries	integer	?	?	?	?	?	?	?	yes	?	no	sysvar	How often a replica tries a transaction again
slave_type_conversions	set	6.0.14						ALL_LOSSY;ALL_NON_LOSSY;ALL_SIGNED;ALL_UNSIGNED	no	global	no	sysvar	Which other types of columns a replica may convert values to
slow_query_log	boolean	?	?	?	OFF	?	?	?	yes	global	no	sysvar	Whether slow queries are written to a log
Slow_launch_threads	integer	?	?	?					no		no	statvar	The number of threads that took long to start
slow_launch_time	integer	?	?	?	2	?	?	?	yes	global	no	sysvar	From how many seconds on the start of a thread counts as slow
Slow_queries	integer	?	?	?					no		no	statvar	The number of queries that took longer than long_query_time
slow_query_log_file	filename	5.1.12			host_name-slow.log				yes	global	no	sysvar	The file of the slow query log
socket	string				Ostra				no	global	no	option_ostrad_socket	The socket file through which clients on the same machine connect
sort_buffer_size	integer	?	?	?	262144	?	?	?	yes	global, session	yes	sysvar	The memory that a session has for sorting
Sort_merge_passes	integer	?	?	?					no		no	statvar	How often sorted parts had to be merged; high when sort_buffer_size is too small
Sort_range	integer	?	?	?					no		no	statvar	The number of sorts over ranges
Sort_rows	integer	?	?	?					no		no	statvar	The number of rows that were sorted
Sort_scan	integer	?	?	?					no		no	statvar	The number of sorts that read a table whole
sporadic-binlog-dump-fail	boolean				OFF				no		no	option_ostrad_sporadic-binlog-dump-fail	For tests of the replication
sql-bin-update-same	boolean				OFF				no		no		Unused
sql-mode	set				ONLY_FULL_GROUP_BY STRICT_TRANS_TABLES NO_ZERO_IN_DATE NO_ZERO_DATE ERROR_FOR_DIVISION_BY_ZERO NO_ENGINE_SUBSTITUTION			ALLOW_INVALID_DATES;ANSI_QUOTES;ERROR_FOR_DIVISION_BY_ZERO;HIGH_NOT_PRECEDENCE;IGNORE_SPACE;NO_AUTO_VALUE_ON_ZERO;NO_BACKSLASH_ESCAPES;NO_DIR_IN_CREATE;NO_ENGINE_SUBSTITUTION;NO_UNSIGNED_SUBTRACTION;NO_ZERO_DATE;NO_ZERO_IN_DATE;ONLY_FULL_GROUP_BY;PAD_CHAR_TO_FULL_LENGTH;PIPES_AS_CONCAT;REAL_AS_FLOAT;STRICT_ALL_TABLES;STRICT_TRANS_TABLES;TIME_TRUNCATE_FRACTIONAL	yes	global, session	yes	option_ostrad_sql-mode	The rules by which the server reads statements and checks values
sql_auto_is_null	boolean	?	?	?	OFF	?	?	?	yes	global, session	no	sysvar	Whether a search for NULL in an AUTO_INCREMENT column finds the row that was inserted last
sql_big_selects	boolean	?	?	?	ON	?	?	?	yes	global, session	no	sysvar	Whether queries that are likely to take very long are allowed
sql_big_tables	boolean			5.6.1					yes	global, session	yes		The former name of big_tables
sql_buffer_result	boolean	?	?	?	OFF	?	?	?	yes	global, session	yes	sysvar	Whether results are put into a temporary table first, so that locks end early
sql_log_bin	boolean	?	?	?	?	?	?	?	yes	?	no	sysvar	Whether the changes of the session go to the binary log
sql_log_off	boolean				OFF			OFF;ON	yes	global, session	no	sysvar	Whether the statements of the session are kept out of the general log
sql_log_update	boolean		5.0.0	6.0.14					yes	session	no	sysvar	The former name of sql_log_bin
sql_low_priority_updates	boolean		4.1.0	5.6.1					yes	global, session	no		The former name of low_priority_updates
sql_max_join_size	integer		4.1.0	5.6.1					yes	global, session	no		The former name of max_join_size
sql_notes	boolean	?	?	?	ON	?	?	?	yes	global, session	no	sysvar	Whether notes count as warnings and are kept
sql_quote_show_create	boolean	?	?	?	ON	?	?	?	yes	global, session	no	sysvar	Whether SHOW CREATE puts names in quotes
sql_require_primary_key	boolean	?	?	?	OFF	?	?	?	yes	global, session	yes	sysvar	Whether every new table needs a primary key
sql_safe_updates	boolean	?	?	?	OFF	?	?	?	yes	global, session	no	sysvar	Whether UPDATE and DELETE need a key in their condition, or a limit
sql_select_limit	integer								yes	global, session	yes	sysvar	How many rows a SELECT without a limit of its own gives
sql_slave_skip_counter	integer	?	?	?					yes	?	no	sysvar	How many events a replica leaves out when it starts
sql_warnings	boolean	?	?	?	OFF	?	?	?	yes	global, session	no	sysvar	Whether an INSERT of a single row tells of warnings
ssl_ca	filename	5.1.11			NULL				yes	global	no	sysvar	The file with the authorities whose certificates are trusted
ssl_capath	dirname	5.1.11			NULL				yes	global	no	sysvar	The directory with the certificates of trusted authorities
ssl_cert	filename	5.1.11			NULL				yes	global	no	sysvar	The file with the server's certificate
ssl_cipher	string	5.1.11			NULL				yes	global	no	sysvar	The ciphers that encrypted connections may use
ssl_crl	filename	5.6.3			NULL				yes	global	no	sysvar	The file with revoked certificates
ssl_crlpath	dirname	5.6.3			NULL				yes	global	no	sysvar	The directory with files of revoked certificates
ssl_fips_mode	enumeration	8.0.11			OFF			OFF;ON;STRICT	yes	global	no	sysvar	Whether encryption keeps to the rules of FIPS
ssl_key	filename	5.1.11			NULL				yes	global	no	sysvar	The file with the server's private key
Ssl_accept_renegotiates	integer	?	?	?					no		no	statvar	The number of negotiations that encrypted clients have begun anew
Ssl_accepts	integer	?	?	?					no		no	statvar	The number of encrypted connections that the server has accepted
Ssl_callback_cache_hits	integer	?	?	?					no		no	statvar	The number of encrypted sessions that were found again by a callback
Ssl_cipher	string								no		no	statvar	The cipher of the connection; empty when it is not encrypted
Ssl_cipher_list	string	?	?	?					no		no	statvar	The ciphers that the connection could use
Ssl_client_connects	integer								no		no	statvar	The number of encrypted connections to other servers that were tried
Ssl_connect_renegotiates	integer								no		no	statvar	The number of negotiations that were begun anew with other servers
Ssl_ctx_verify_depth	integer								no		no	statvar	How long a chain of certificates may be
Ssl_ctx_verify_mode	integer								no		no	statvar	How certificates of clients are checked
Ssl_default_timeout	integer								no		no	statvar	After how many seconds an encrypted session ends
Ssl_finished_accepts	integer								no		no	statvar	The number of encrypted connections that clients have made
Ssl_finished_connects	integer								no		no	statvar	The number of encrypted connections that the server has made to others
Ssl_server_not_after	integer	5.6.3							no		no	statvar	Until when the server's certificate is valid
Ssl_server_not_before	integer	5.6.3							no		no	statvar	From when on the server's certificate is valid
Ssl_session_cache_hits	integer								no		no	statvar	The number of encrypted sessions that were found again
Ssl_session_cache_misses	integer								no		no	statvar	The number of encrypted sessions that were not found again
Ssl_session_cache_mode	string								no		no	statvar	Which encrypted sessions are kept
Ssl_session_cache_overflows	integer								no		no	statvar	The number of encrypted sessions that had to make room
Ssl_session_cache_size	integer								no		no	statvar	How many encrypted sessions can be kept
Ssl_session_cache_timeouts	integer								no		no	statvar	The number of kept sessions that were too old
Ssl_sessions_reused	integer								no		no	statvar	The number of connections that went on with an encrypted session from before
Ssl_used_session_cache_entries	integer								no		no	statvar	The number of encrypted sessions that are kept
Ssl_verify_depth	integer								no		no	statvar	How long a chain of certificates may be for the connection
Ssl_verify_mode	integer								no		no	statvar	How the certificate of the connection is checked
Ssl_version	string								no		no	statvar	The protocol by which the connection is encrypted
storage_engine	enumeration	4.1.2		5.7.5	Glisk				yes	global, session	no	sysvar	The storage engine of new tables where none is named
stored_program_cache	integer	5.6.5			256	16	524288		yes	global	no	sysvar	How many stored routines each session keeps ready
stored_program_definition_cache	integer	?	?	?	256	?	?	?	yes	global	no	sysvar	How many definitions of stored routines the server keeps
super_read_only	boolean	?	?	?	OFF	?	?	?	yes	global	no	sysvar	Whether nobody but replication may change data
sync_binlog	integer	?	?	?	?	?	?	?	?	?	no	sysvar	After how many commits the binary log is flushed to disk
sync_frm	boolean		5.7.6	8.0.0	?	?	?	?	?	?	no	sysvar	Whether definitions of tables are written to disk at once
sync_master_info	integer	?	?	?	?	?	?	?	?	?	no	sysvar	After how many events a replica's place in the source's log is written to disk
sync_relay_log	integer	?	?	?	?	?	?	?	?	?	no	sysvar	After how many events the relay log is written to disk
sync_relay_log_info	integer	?	?	?	?	?	?	?	?	?	no	sysvar	After how many transactions a replica's place in the relay log is written to disk
syseventlog.facility	string	8.0.13			daemon				yes	global	no	sysvar	The kind of program that the system log notes
syseventlog.include_pid	boolean	8.0.13			ON				yes	global	no	sysvar	Whether lines of the system log hold the process number
syseventlog.tag	string	8.0.13			empty string				yes	global	no	sysvar	What is added to the server's name in the system log
system_time_zone	string	?	?	?					no	global	no	sysvar	The time zone of the machine on which the server runs
tablespace_definition_cache	integer				256	256	524288		yes	global	no	sysvar	How many definitions of tablespaces are kept
table_cache	integer		5.1.3	5.1.3	64				yes	global	no	sysvar	The former name of table_open_cache
table_encryption_privilege_check	boolean	8.0.16			OFF				yes	global	no	sysvar	Whether it takes a right of its own to go against the usual encryption of tables
table_definition_cache	integer	5.1.3			256	256	524288		yes	global	no	sysvar	How many definitions of tables are kept in memory
table_lock_wait_timeout	integer	5.0.10		6.0.14	?	?	?	?	?	?	no	sysvar	How many seconds a statement waits for the lock of a table
Table_locks_immediate	integer								no		no	statvar	How often a table could be locked at once
Table_locks_waited	integer								no		no	statvar	How often a lock on a table had to be waited for
table_open_cache	integer	?	?	?	4000	?	?	?	yes	global	no	sysvar	How many open tables the server keeps
Table_open_cache_hits	integer	5.6.6							no		no	statvar	How often an open table was found in the cache
table_open_cache_instances	integer	?	?	?	?	?	?	?	?	?	no	sysvar	Into how many parts the list of open tables is divided
Table_open_cache_misses	integer	5.6.6							no		no	statvar	How often a table had to be opened since it was not in the cache
Table_open_cache_overflows	integer	5.6.6							no		no	statvar	The number of tables that were closed to make room for others
table_type	enumeration	4.1.2	5.2.5	5.5.3					yes	global, session	no		The former name of storage_engine
Tc_log_max_pages_used	integer	5.0.3							no		no	statvar	The greatest number of pages of the transaction log that were in use
Tc_log_page_size	integer	5.0.3							no		no	statvar	The size of a page of the transaction log
Tc_log_page_waits	integer	5.0.3							no		no	statvar	How often a transaction had to wait for a free page of its log
temptable_max_ram	integer	8.0.2			1073741824				yes	global	no	sysvar	How much memory internal temporary tables may take before they go to disk
temptable_use_mmap	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether temporary tables go to mapped files when their memory is used up
thread_cache_size	integer				-1	0	16384		yes	global	no	sysvar	How many threads are kept for new connections
thread_concurrency	integer		5.6.1	5.7.2	?	?	?	?	?	?	no	sysvar	How many threads the system should let run at a time
thread_handling	enumeration	5.1.17			one-thread-per-connection			no-threads;one-thread-per-connection;pool-of-threads	no	global	no	sysvar	How connections are given to threads
thread_pool_algorithm	integer	?	?	?	?	?	?	?	?	?	no	sysvar	How the thread pool hands out its work
thread_pool_high_priority_connection	integer	?	?	?	?	?	?	?	?	?	no	sysvar	Whether statements of this session go before others in the thread pool
thread_pool_max_active_query_threads	integer	?	?	?	?	?	?	?	?	?	no	sysvar	How many statements a group of the thread pool runs at a time
thread_pool_max_unused_threads	integer	?	?	?	?	?	?	?	?	?	no	sysvar	How many idle threads the thread pool keeps
thread_pool_prio_kickup_timer	integer	?	?	?	?	?	?	?	?	?	no	sysvar	After how many milliseconds a waiting statement goes before others
thread_pool_size	integer	6.0.4		6.0.14	?	?	?	?	?	?	no	sysvar	How many groups the thread pool has
thread_pool_stall_limit	integer	?	?	?	?	?	?	?	?	?	no	sysvar	After how long a statement counts as stuck and others begin beside it
thread_stack	integer	?	?	?	1048576	?	?	?	no	global	no	sysvar	The size of a thread's stack
Threads_cached	integer								no		no	statvar	The number of threads that wait for new connections
Threads_connected	integer								no		no	statvar	The number of open connections
Threads_created	integer								no		no	statvar	The number of threads that were created for connections
Threads_running	integer								no		no	statvar	The number of threads that are not sleeping
time_format	string			8.0.3					no	global	no	sysvar	Unused; once meant for the format of times
time_zone	string				SYSTEM				yes	global, session	yes	sysvar	The time zone of the session
timed_mutexes	boolean	5.0.3	5.6.20	5.7.5	?	?	?	?	?	?	no	sysvar	Whether the time is taken that threads wait for each other
timestamp	numeric				UNIX_TIMESTAMP()				yes	session	yes	sysvar	The time that the session takes for now
tls_ciphersuites	string	?	?	?	NULL				?	?	no	sysvar	The ciphers for TLS 1.3
tls_version	string	5.7.10			TLSv1,TLSv1.1,TLSv1.2				yes	global	no	sysvar	The protocols that encrypted connections may use
tmp_table_size	integer				16777216				yes	global, session	yes	sysvar	How large an internal temporary table in memory may grow
tmpdir	dirname								no	global	no	option_ostrad_tmpdir	The directory of temporary files
transaction_alloc_block_size	integer	?	?	?	?	?	?	?	?	?	no	sysvar	The size of the blocks in which memory is taken for a transaction
transaction_allow_batching	boolean	5.1.23-tovek-6.3.7			OFF				yes	session	no	sysvar	Whether the cluster gets the statements of a transaction together
transaction_prealloc_size	integer	?	?	?	?	?	?	?	?	?	no	sysvar	The memory that each session keeps for its transactions
transaction_write_set_extraction	enumeration	5.7.6			XXHASH64			OFF;MURMUR32;XXHASH64	yes	global, session	no	sysvar	How the rows that a transaction has changed are told apart
tx_isolation	enumeration		5.7.20	8.0.3	REPEATABLE-READ			READ-UNCOMMITTED;READ-COMMITTED;REPEATABLE-READ;SERIALIZABLE	yes	global, session	no	sysvar	What a transaction sees of the changes of others
tx_read_only	boolean	5.6.5	5.7.20	8.0.3	?	?	?	?	?	?	no	sysvar	Whether new transactions may only read
unique_checks	boolean	?	?	?	ON	?	?	?	yes	global, session	no	sysvar	Whether unique secondary indexes are checked; off only while data without duplicates is imported
updatable_views_with_limit	boolean	5.0.2			1				yes	global, session	yes	sysvar	Whether a view without the table's primary key can be changed by statements with a limit
upgrade	enumeration	8.0.16			AUTO			AUTO;NONE;MINIMAL;FORCE	no		no	option_ostrad_upgrade	Whether the server brings its own tables up to date when it starts
Uptime	integer								no		no	statvar	For how many seconds the server has been running
Uptime_since_flush_status	integer	6.0.5							no		no	statvar	How many seconds ago the status variables were set back
use_secondary_engine	enumeration	8.0.13			ON			OFF;ON;FORCED	yes	session	yes	sysvar	Whether queries may be run by a secondary engine
user	string								no		no	option_ostrad_user	The account of the system under which the server runs
validate_password.check_user_name	boolean	8.0.4			ON				yes	global	no	sysvar	Whether a password is refused when it is the user name
validate_password.dictionary_file	filename	8.0.4							yes	global	no	sysvar	A file with words that no password may contain
validate_password.dictionary_file_last_parsed	datetime	8.0.4							no		no	statvar	When the file of forbidden words was last read
validate_password.dictionary_file_words_count	integer	8.0.4							no		no	statvar	The number of words in the file of forbidden words
validate_password.length	integer	8.0.4			8	0			yes	global	no	sysvar	How many characters a password must have
validate_password.mixed_case_count	integer	8.0.4			1	0			yes	global	no	sysvar	How many small and how many capital letters a password must have
validate_password.number_count	integer	8.0.4			1	0			yes	global	no	sysvar	How many digits a password must have
validate_password.policy	enumeration	8.0.4			1			0;1;2	yes	global	no	sysvar	How strictly new passwords are checked
validate_password.special_char_count	integer	8.0.4			1	0			yes	global	no	sysvar	How many other characters a password must have
validate_password_check_user_name	boolean	5.7.15			ON				yes	global	no	sysvar	Whether a password is refused when it is the user name
validate_password_dictionary_file	filename	5.6.6							yes	global	no	sysvar	A file with words that no password may contain
validate_password_dictionary_file_last_parsed	datetime	5.7.8							no		no	statvar	When the file of forbidden words was last read
validate_password_dictionary_file_words_count	integer	5.7.8							no		no	statvar	The number of words in the file of forbidden words
validate_password_length	integer	5.6.6			8	0			yes	global	no	sysvar	How many characters a password must have
validate_password_mixed_case_count	integer	5.6.6			1	0			yes	global	no	sysvar	How many small and how many capital letters a password must have
validate_password_number_count	integer	5.6.6			1	0			yes	global	no	sysvar	How many digits a password must have
validate_password_policy	enumeration	5.6.6			1			0;1;2	yes	global	no	sysvar	How strictly new passwords are checked
validate_password_special_char_count	integer	5.6.6			1	0			yes	global	no	sysvar	How many other characters a password must have
validate_user_plugins	boolean	?	?	?	?	?	?	?	?	?	no	sysvar	Whether the server checks at its start that accounts can sign in
verbose									no		no	option_ostrad_verbose	Whether the help of the server tells all options
version									no	global	no	sysvar	The version of the server
version_comment	string	?	?	?					?	?	no	sysvar	What the makers of the server say of this build
version_compile_machine	string	?	?	?					?	?	no	sysvar	The kind of processor for which the server was built
version_compile_os	string	?	?	?					?	?	no	sysvar	The operating system for which the server was built
version_compile_zlib	string	?	?	?					?	?	no	sysvar	The version of the zlib library in the server
version_tokens_session	string	?	?	?	NULL				?	?	no	sysvar	The tokens that this session expects the server to have
version_tokens_session_number	integer	5.7.8			0				no	global, session	no	sysvar	For the plugin that checks version tokens, not for users
wait_timeout	integer				28800	1	2147483		yes	global, session	no	sysvar	After how many idle seconds the server closes a connection
warning_count	integer								no	session	no	sysvar	The number of errors, warnings and notes of the last statement
warnings	integer		4.1.0	5.5.3	1				no		no		Whether warnings go to the error log
windowing_use_high_precision	boolean	8.0.2			ON				yes	global, session	yes	sysvar	Whether window functions keep the full precision of their arguments`;
