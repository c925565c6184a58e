/** Who can vouch for a user. The ids are kind tags of 16 bytes. */
export const vendors = [
  { id: "MAAAAAAAAAAAAAAAAAAAAA==", name: "KALO" },
  { id: "MQAAAAAAAAAAAAAAAAAAAA==", name: "Ostra Internal" },
  { id: "MgAAAAAAAAAAAAAAAAAAAA==", name: "Nimbra OAuth2" },
];
