/** The leaflets of drugs, in an archive of which only what is read comes here. */
import { ArchiveClient, type ArchiveNetwork } from "../../lib/archive-client.ts";
import { fetchKeyDocument } from "../../lib/key-document.ts";
import { targetFolder } from "../../lib/target-folder.ts";
import type { PluginFactory } from "../../server/hxplugins/types.ts";

interface Settings {
  /** If not `olva-letaky` of the data folder. */
  targetFolder?: string;
  /**
   * Asked only when `hashKey` is missing; its `letakyDatHash` is then the key.
   */
  keyDocumentUrl?: string;
  hashKey?: string;
  network?: ArchiveNetwork;
}

/**
 * The same document for each request: the handler looks at neither the message nor its data.
 */
const leaflet = "PIL100193.doc";

const olvaLetaky: PluginFactory<Settings> = (config, _response, log) => {
  const { keyDocumentUrl, hashKey, network } = config;
  if (!keyDocumentUrl && !hashKey) return false;
  const fail = (error: unknown) => log.error({ err: error }, "LETAKY: the leaflets can't be read");

  async function open(): Promise<ArchiveClient | undefined> {
    const key = hashKey ?? (await fetchKeyDocument(keyDocumentUrl, log, "LETAKY: "))?.letakyDatHash;
    if (!key) return undefined;
    log.info(`LETAKY: ${key}`);
    return ArchiveClient.open(key, targetFolder(config, config.targetFolder, "olva-letaky"), network);
  }
  // Opened once at the start and shared by the requests. A failure is logged here and leaves
  // `undefined`, so a later request ends quietly and doesn't fail again.
  const opened = open().catch(fail);

  return (_msg, _data, response) => {
    // Ends before the reading, which may wait long until somebody on the network has the file; the
    // leaflet is sent later by itself.
    response.end();
    const answer = async () => {
      const archive = await opened;
      if (!archive) return;
      await archive.read(`/Dokumenty/${leaflet}`);
      log.info("subor ok");
      response.send((msg) => msg.text(leaflet).html("ok it is DOC for now"));
    };
    answer().catch(fail);
    return true;
  };
};

export default olvaLetaky;
