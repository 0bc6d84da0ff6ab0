/*
 * Moves encoded packets from one container to another without decoding them, so the sound loses no
 * quality. A recording without an Opus track is refused with an error.
 */
import {
  BlobSource,
  BufferTarget,
  EncodedAudioPacketSource,
  EncodedPacketSink,
  Input,
  MP4,
  OGG,
  OggOutputFormat,
  Output,
  WEBM,
} from 'mediabunny';

/** Copies a recording's Opus packets into OGG, the only format that other clients play as a voice note. */
export async function repackAsOgg(recording: Blob): Promise<ArrayBuffer> {
  const input = new Input({ source: new BlobSource(recording), formats: [WEBM, OGG, MP4] });
  try {
    const track = await input.getPrimaryAudioTrack();
    const decoderConfig = await track?.getDecoderConfig();
    if (!track || decoderConfig?.codec !== 'opus') throw new Error('The recording holds no Opus sound');

    const target = new BufferTarget();
    const output = new Output({ format: new OggOutputFormat(), target });
    const source = new EncodedAudioPacketSource('opus');
    output.addAudioTrack(source);
    await output.start();
    // Awaiting each packet keeps their order, and `finalize` must come after the last one, since
    // only then is the buffer complete.
    for await (const packet of new EncodedPacketSink(track).packets())
      await source.add(packet, { decoderConfig });
    await output.finalize();
    return target.buffer!;
  } finally {
    // Also reached when the codec is refused or a packet fails, so the input is released in each
    // case.
    input.dispose();
  }
}
