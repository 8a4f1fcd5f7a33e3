// Gives the copper on the board to the nets as they are after an edit of the schematic. Automatic names are
// dealt out afresh each time, so copper follows the pins of its net and not the name.
import { groupBy } from '../../base/maps';
import { discShape, layersMeet, padShape, touching, traceShape } from './copper';
import { placeOf, pointInPoly } from './geometry';
import { isAutomatic, pinKey } from './nets';
import { allPads, padCentre } from './placement';
import type { Board, BoardNet, BoardPad, CopperZone, Side, Trace, Via } from './types';

const pinsOf = (net: BoardNet): string[] => net.pins.map(([ref, pin]) => pinKey({ ref, pin }));

/**
 * `before` are the nets of the last time. Traces and vias of a net without a successor go; a pour stays, and so does
 * copper that was laid for a net that is still to be drawn.
 */
export function handOverCopper(brd: Board, before: BoardNet[]): void {
  const names = new Set(brd.nets!.map(net => net.name));
  const successors = new Map(before.map(old => [old.name, successorOf(old, brd.netOf!)]));
  const heirOf = (net: string): string | undefined =>
    successors.get(net) ?? (names.has(net) && !(isAutomatic(net) && successors.has(net)) ? net : undefined);

  const parents = groupBy(
    before.flatMap(old => pinsOf(old).map(pin => ({ old, heir: brd.netOf![pin] }))),
    ({ heir }) => heir,
  );
  const isJoined = (heir: string) => new Set(parents.get(heir)?.map(({ old }) => old)).size > 1;
  const claims = new Map<Trace | Via | CopperZone, string | null>();
  for (const old of before) {
    const heirs = new Set(pinsOf(old).map(pin => brd.netOf![pin]));
    const hasSplit = heirs.size > 1;
    const hasJoined = [...heirs].some(heir => heir && isJoined(heir));
    if (!hasSplit && !hasJoined) continue;
    const copper = new NetCopper(brd, old, successors.get(old.name));
    if (hasSplit) for (const [piece, net] of copper.claims()) claims.set(piece, net);
    if (hasJoined) copper.noteHome();
  }

  const stays = (copper: Trace | Via) => {
    if (!copper.net) return true;
    const isAwaited = !successors.has(copper.net) && !isAutomatic(copper.net);
    const heir = heirOf(copper.net) ?? (isAwaited ? copper.net : null);
    copper.net = claims.has(copper) ? claims.get(copper)! : heir;
    return copper.net !== null;
  };
  brd.traces = brd.traces.filter(stays);
  brd.vias = brd.vias.filter(stays);
  for (const zone of brd.zones)
    if (zone.net)
      zone.net = claims.get(zone) ?? heirOf(zone.net) ?? (isAutomatic(zone.net) ? null : zone.net);
  forgetHomes(brd);
}

/** The new net with most of the old one's pins; of equal ones, that which kept a given name. */
function successorOf(old: BoardNet, netOf: Record<string, string>): string | undefined {
  const bonus = isAutomatic(old.name) ? [] : [[old.name, 0.5] as const];
  return mostVoted(
    pinsOf(old).map(pin => netOf[pin]),
    bonus,
  );
}

/** Undefined when nobody votes for a net. */
function mostVoted(
  ballots: (string | null | undefined)[],
  bonus: (readonly [string, number])[] = [],
): string | undefined {
  const votes = new Map<string, number>();
  for (const net of ballots) if (net) votes.set(net, (votes.get(net) ?? 0) + 1);
  for (const [net, more] of bonus) if (votes.has(net)) votes.set(net, votes.get(net)! + more);
  return [...votes].sort((a, b) => b[1] - a[1])[0]?.[0];
}

interface Island {
  copper: (Trace | Via)[];
  pads: BoardPad[];
}

function islandsOf(copper: (Trace | Via)[], pads: BoardPad[]): Island[] {
  const pieces = [...copper, ...pads];
  const sets = touching(pieces.map(piece => ({ shape: shapeOf(piece), layer: layerOf(piece) })));
  return [...groupBy(pieces, (_, i) => sets.root(i)).values()].map(pieces => ({
    copper: pieces.filter((piece): piece is Trace | Via => !('ref' in piece)),
    pads: pieces.filter((piece): piece is BoardPad => 'ref' in piece),
  }));
}

/** The copper of one old net, in the islands that hang together. The pads have their new nets. */
class NetCopper {
  private readonly islands: Island[];
  private readonly zones: CopperZone[];

  constructor(
    private readonly brd: Board,
    private readonly old: BoardNet,
    private readonly successor?: string,
  ) {
    const pins = new Set(pinsOf(old));
    const pads = allPads(brd).filter(({ ref, n }) => pins.has(pinKey({ ref, pin: n })));
    const copper = [...brd.traces, ...brd.vias].filter(({ net }) => net === old.name);
    this.islands = islandsOf(copper, pads);
    this.zones = brd.zones.filter(({ net }) => net === old.name);
  }

  /**
   * Where the net has fallen apart each island goes to the net of most of its pads. So a short that is made
   * by mistake and taken out again leaves the copper as it was.
   */
  claims(): [Trace | Via | CopperZone, string | null][] {
    const { netOf } = this.brd;
    const atHome = ({ home }: { home?: string[] }) => mostVoted(home?.map(pin => netOf![pin]) ?? []);
    const zones = this.zones.map(zone => ({ zone, net: atHome(zone) ?? this.joinedBy(zone) }));
    return [
      ...zones.flatMap(({ zone, net }): [CopperZone, string][] => (net ? [[zone, net]] : [])),
      ...this.islands.flatMap(({ copper, pads }) => {
        const inPour = (piece: Trace | Via) =>
          zones.find(
            ({ zone, net }) =>
              net && layersMeet(zone.layer, layerOf(piece)) && pointInPoly(pointOf(piece), zone.pts),
          );
        const net = pads.length
          ? (mostVoted(pads.map(pad => pad.net)) ?? null)
          : mostVoted(copper.map(piece => inPour(piece)?.net));
        return copper.flatMap((piece): [Trace | Via, string | null][] => {
          const own = atHome(piece) ?? net;
          return own === undefined ? [] : [[piece, own]];
        });
      }),
    ];
  }

  /** The net of which the pour joins most islands, where nothing else tells. */
  private joinedBy({ layer, pts }: CopperZone): string | undefined {
    const lies = (piece: Trace | Via | BoardPad) =>
      layersMeet(layer, layerOf(piece)) && pointInPoly(pointOf(piece), pts);
    return mostVoted(
      this.islands
        .filter(({ copper, pads }) => pads.some(lies) || copper.some(lies))
        .map(({ pads }) => mostVoted(pads.map(pad => pad.net))),
      this.successor ? [[this.successor, 0.5]] : [],
    );
  }

  /**
   * The net is one with another now. Copper that hangs together with pads of others, or with no pad, could not
   * find back without a note.
   */
  noteHome(): void {
    const { brd, old, zones } = this;
    const pins = pinsOf(old);
    const isOwn = ({ ref, n }: BoardPad) => pins.includes(pinKey({ ref, pin: n }));
    const unsure = islandsOf([...brd.traces, ...brd.vias], allPads(brd))
      .filter(({ pads }) => !pads.length || !pads.every(isOwn))
      .flatMap(({ copper }) => copper.filter(({ net }) => net === old.name));
    for (const piece of [...zones, ...unsure]) piece.home ??= [...pins];
  }
}

const shapeOf = (piece: Trace | Via | BoardPad) =>
  'a' in piece ? traceShape(piece) : 'ref' in piece ? padShape(piece) : discShape(piece);
const layerOf = (piece: Trace | Via | BoardPad): Side | 'both' => ('layer' in piece ? piece.layer : 'both');
const pointOf = (piece: Trace | Via | BoardPad) =>
  'a' in piece ? piece.a : 'ref' in piece ? padCentre(piece) : placeOf(piece);

/** A note is no longer needed once the net has no pins of another. */
function forgetHomes(brd: Board): void {
  const pins = new Map(brd.nets!.map(net => [net.name, pinsOf(net)]));
  for (const piece of [...brd.traces, ...brd.vias, ...brd.zones])
    if (piece.home && (pins.get(piece.net ?? '') ?? []).every(pin => piece.home!.includes(pin)))
      delete piece.home;
}
