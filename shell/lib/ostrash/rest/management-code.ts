/** For notebooks of a server without a current service: the functions that manage services, by short names. */
export const managementCode = `const kalo = {
  /** Makes the service with that id the one whose classes are loaded. */
  setCurrentService(id: string): void {
    kaloSetCurrentService(id);
  },

  /** Opens the dialog for a service, or for a new one. */
  editService(id?: string): void {
    kaloEditService(id);
  },

  editSchema(id?: string): void {
    kaloEditSchema(id);
  },

  editDbObject(id: string): void {
    kaloEditDbObject(id);
  },

  /** Publishes the files of a folder. */
  addContentSet(serviceId: string, directory?: string): void {
    kaloAddContentSet(serviceId, directory);
  },

  refresh(): void {
    kaloRefreshSdkCode();
  },
};
`;
