import { asInteger, asObject, asText } from '../../../nostr/checked.ts';

const PUBLIC_SERVER = 'https://s3.amazonaws.com';

/** Where a hosted circle keeps its files, and what opens it for a while. */
export interface S3Config {
  readonly bucket: string;
  readonly region: string;
  readonly accessKeyId: string;
  readonly secretAccessKey: string;
  readonly endpointUrl?: string | undefined;
  readonly pathPrefix?: string | undefined;
  readonly sessionToken?: string | undefined;
  /** In seconds. */
  readonly expiration?: number | undefined;
}

export const S3Config = {
  fromJson(json: unknown): S3Config {
    const config = asObject(json);
    const credentials = asObject(config.credentials ?? config);
    return {
      bucket: asText(config.bucket),
      region: asText(config.region),
      accessKeyId: asText(credentials.access_key_id),
      secretAccessKey: asText(credentials.secret_access_key),
      endpointUrl: optional(asText, config.endpoint_url),
      pathPrefix: optional(asText, config.path_prefix),
      sessionToken: optional(asText, credentials.session_token),
      expiration: optional(asInteger, credentials.expiration),
    };
  },

  toJson(config: S3Config): object {
    return {
      bucket: config.bucket,
      region: config.region,
      access_key_id: config.accessKeyId,
      secret_access_key: config.secretAccessKey,
      endpoint_url: config.endpointUrl,
      path_prefix: config.pathPrefix,
      session_token: config.sessionToken,
      expiration: config.expiration,
    };
  },

  /** Where files are uploaded to. */
  getS3FileServerUrl: ({ endpointUrl }: S3Config): string => endpointUrl || PUBLIC_SERVER,
};

function optional<Value>(read: (value: unknown) => Value, value: unknown): Value | undefined {
  return value == null ? undefined : read(value);
}
