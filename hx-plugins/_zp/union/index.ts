/*
 * Plugs one insurer into the shared `ZpWs` calls. A login sends him no request: it marks him
 * online and remembers the identity, without which the timer of `ZpWs` would not look for him
 * again. Whether he is back is then learnt from the prescription service.
 */
import type { SafeIdentity } from "../../../lib/practice/types.ts";
import { sharedBy, ZpWs } from "../zp-ws.ts";

/**
 * `ZpWs` keeps its clients by file name, so the four services that name this file share one
 * client.
 */
const insured = "EReceptZPService.wsdl";

/** Offers prescriptions and little else: neither his state nor doctors can be asked for. */
class Union extends ZpWs {
  readonly key = "union";
  readonly zpCode = "Union";
  protected readonly folder = import.meta.dirname;
  protected readonly files = {
    system: insured,
    poskytovatel: insured,
    poistenec: insured,
    lieky: insured,
    erecept: "EReceptNCZIService-v3.wsdl",
  };
  protected override readonly useHtmlCompression = false;

  override async doStatusCheck(identity: SafeIdentity): Promise<void> {
    this.setIsOnline(true);
    this.confirmed = identity;
  }

  override async doOverLekara(): Promise<null> {
    return null;
  }

  /**
   * A description that can't be loaded counts as still away, and the next run of the timer tries
   * again.
   */
  protected override async isBack(): Promise<boolean> {
    const erecept = await this.client("erecept").catch(() => undefined);
    return Boolean(await erecept?.answers());
  }
}

export const union = sharedBy(Union);
